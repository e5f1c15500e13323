/*
 * Joins the separate fakes into one table, looked up by module and then by action. Most modules
 * are taken over whole; the gateway and the files are merged from several parts, and small ones
 * are written out in place. The type leaves modules and actions optional, but checks those present
 * against the host's interface.
 */
import type { HostModuleName, HostService } from "../../common/host-api.ts"
import { fakeAccount } from "./fake-account.ts"
import { fakeAgents } from "./fake-agents.ts"
import { fakeChannels, fakeDiagnostics } from "./fake-channels.ts"
import { fakeChat } from "./fake-chat.ts"
import { fakeDreams } from "./fake-dreams.ts"
import { fakeFiles } from "./fake-files.ts"
import { fakeGatewayState } from "./fake-gateway.ts"
import { fakeImageService } from "./fake-image-service.ts"
import { fakeKnowledge } from "./fake-knowledge.ts"
import { fakeProviders } from "./fake-providers.ts"
import { fakeSessions, listSessions } from "./fake-sessions.ts"
import { fakeSettings } from "./fake-settings.ts"
import { fakeSkillFiles, fakeSkills } from "./fake-skills.ts"
import { fakeTasks } from "./fake-tasks.ts"
import { fakeApp, fakeBrantlix, fakeUv } from "./fake-tools.ts"
import { fakeUpdates } from "./fake-updates.ts"

/**
 * Replaces only a leading tilde: "~/notes" becomes "/home/you/notes", while a full path stays as
 * it is.
 */
const inHome = (path: string) => path.replace(/^~/, "/home/you")

/** The responses of the fake bridge, by module and action. A page under development adds those that it needs. */
export const fakeServices: { [M in HostModuleName]?: Partial<HostService<M>> } = {
  settings: fakeSettings,
  gateway: {
    ...fakeGatewayState,
    controlUi: () => ({
      success: true,
      url: "http://127.0.0.1:18789/dreaming",
      token: "tessro-fake-token",
      port: 18789,
    }),
    // Gateway methods arrive as names through this single action. Two are answered here, the rest
    // are looked up among the dream methods, and an unknown name throws, so that the message shows
    // which method a page needs.
    rpc: ({ method, params }) => {
      // Asks for the list on each call, so that sessions deleted in the meantime are gone from it.
      if (method === "sessions.list") return listSessions()
      if (method === "chat.admissions") return { admissions: [] }
      if (method in fakeDreams) return fakeDreams[method]!(params)
      throw new Error(`The fake gateway has no method "${method}".`)
    },
  },
  logs: {
    recent: () => ({ content: "[2026-01-01T09:00:00.000Z] [INFO ] The fake bridge has nothing to tell.\n" }),
    dir: () => ({ dir: null }),
    listFiles: () => ({ files: [] }),
  },
  shell: {
    // "void" drops the return value of window.open, so the action returns nothing.
    openExternal: ({ url }) => void window.open(url, "_blank", "noopener"),
  },
  window: {
    // The window actions do nothing, since a page in a browser tab has no application window to
    // control.
    syncTrafficLightPosition: () => {},
    minimize: () => {},
    maximize: () => {},
    close: () => {},
    isMaximized: () => false,
  },
  agents: fakeAgents,
  channels: fakeChannels,
  diagnostics: fakeDiagnostics,
  providers: fakeProviders,
  apiKey: fakeAccount,
  media: fakeImageService,
  files: {
    ...fakeFiles,
    ...fakeSkillFiles,
    // A root that ends in "gone" is reported as missing. One of the folders in the fake sessions
    // does, which gives the page an unavailable workspace to show.
    resolveWorkspaceContext: ({ workspaceRoot, executionCwd }) =>
      workspaceRoot.endsWith("gone")
        ? { ok: false, error: "notFound" }
        : { ok: true, workspaceRoot: inHome(workspaceRoot), executionCwd: inHome(executionCwd) },
  },
  skills: fakeSkills,
  knowledge: fakeKnowledge,
  app: fakeApp,
  brantlix: fakeBrantlix,
  uv: fakeUv,
  updates: fakeUpdates,
  sessions: fakeSessions,
  chat: fakeChat,
  cron: fakeTasks,
}
