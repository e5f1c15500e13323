/*
 * Collects the handlers of the simulated host in one table, by module and then by action. Larger
 * modules come from files of their own, and small ones are written out here with fixed answers.
 * The type allows modules and actions to be absent, so a caller must expect to find no handler.
 */
import type { HostModuleName, HostService } from "../../common/host-api.ts"
import { fakeChat } from "./fake-chat.ts"
import { fakeFiles } from "./fake-files.ts"
import { fakeImageService } from "./fake-image-service.ts"
import { fakeProviders } from "./fake-providers.ts"
import { fakeSessions, listSessions } from "./fake-sessions.ts"
import { fakeSettings } from "./fake-settings.ts"

/**
 * Only a tilde at the start is replaced: "~/notes" becomes "/home/you/notes", and
 * "/home/anna/notes" stays as it is.
 */
const inHome = (path: string) => path.replace(/^~/, "/home/you")

/** What the fake bridge answers. A page under development adds the rows that it needs. */
export const fakeAnswers: { [M in HostModuleName]?: Partial<HostService<M>> } = {
  settings: fakeSettings,
  gateway: {
    // The connection time is the moment the page was loaded, so it stays the same from call to
    // call.
    status: () => ({
      state: "running",
      port: 18789,
      gatewayReady: true,
      connectedAt: performance.timeOrigin,
    }),
    // Starting, stopping and restarting report success but change nothing: `status` keeps saying
    // "running".
    start: () => ({ success: true }),
    stop: () => ({ success: true }),
    restart: () => ({ success: true }),
    rpc: ({ method }) => {
      if (method === "sessions.list") return listSessions()
      // Throws for any other method, so a page that needs one fails with its name instead of
      // getting an empty answer.
      throw new Error(`The fake gateway has no method "${method}".`)
    },
  },
  logs: {
    recent: () => ({ content: "[2026-01-01T09:00:00.000Z] [INFO ] The fake bridge has nothing to tell.\n" }),
    dir: () => ({ dir: null }),
    listFiles: () => ({ files: [] }),
  },
  shell: {
    // `void` keeps the result of `window.open` out of the answer.
    openExternal: ({ url }) => void window.open(url, "_blank", "noopener"),
  },
  window: {
    syncTrafficLightPosition: () => {},
    minimize: () => {},
    maximize: () => {},
    close: () => {},
    isMaximized: () => false,
  },
  agents: {
    // One agent without a model. Since there is no default model either, `inheritedModel` is
    // false.
    list: () => ({
      success: true,
      agents: [
        {
          id: "main",
          name: "Tessro",
          isDefault: true,
          modelDisplay: "Not configured",
          modelRef: null,
          overrideModelRef: null,
          inheritedModel: false,
          workspace: "~/.brantlix/workspace",
          agentDir: "~/.brantlix/agents/main/agent",
          mainSessionKey: "agent:main:main",
          channelTypes: [],
        },
      ],
      defaultAgentId: "main",
      defaultModelRef: null,
      configuredChannelTypes: [],
      channelOwners: {},
      channelAccountOwners: {},
    }),
  },
  providers: fakeProviders,
  media: fakeImageService,
  files: {
    ...fakeFiles,
    // Stands after the spread, so it wins over an action of the same name in `fakeFiles`. A root
    // such as "/home/anna/gone" is reported as not found; for others, a leading tilde is resolved
    // in both paths.
    resolveWorkspaceContext: ({ workspaceRoot, executionCwd }) =>
      workspaceRoot.endsWith("gone")
        ? { ok: false, error: "notFound" }
        : { ok: true, workspaceRoot: inHome(workspaceRoot), executionCwd: inHome(executionCwd) },
  },
  sessions: fakeSessions,
  chat: fakeChat,
}
