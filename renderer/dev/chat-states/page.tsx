import "../../styles.css"
import "../composer-services.ts"
import i18next from "i18next"
import { StrictMode } from "react"
import { createRoot } from "react-dom/client"
import { HashRouter } from "react-router"
import type { UiLanguage } from "../../../common/app-settings.ts"
import { sessionStore } from "../../acp/session/session-store.ts"
import { setChat } from "../../chat-state/chat-store.ts"
import { setDraft } from "../../chat-view/composer/draft.ts"
import { AppRoot } from "../../core/app-root.tsx"
import { loadFont } from "../../core/font.ts"
import { initTranslations } from "../../core/i18n.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import type { RendererSettings } from "../../core/stores/settings-fields.ts"
import { applyTheme } from "../../core/theme.ts"
import { fakeServices } from "../fake-services.ts"
import { listSessions } from "../fake-sessions.ts"
import { urlOptions } from "../url-options.ts"
import { comeToRest } from "./come-to-rest.ts"
import { chatStates } from "./states.ts"
import { sessionKey, workspacePath } from "./transcripts.ts"

/**
 * The whole application with its chat in one state, according to the URL: "?state=streaming&theme=dark&language=ru".
 */

const name = urlOptions.get("state") ?? "streaming"
const theme = urlOptions.get("theme") === "dark" ? "dark" : "light"
const language = (urlOptions.get("language") ?? "en") as UiLanguage
const state = chatStates[name]?.() ?? {}

const settings: Partial<RendererSettings> = {
  theme,
  language,
  chatWorkspacePath: state.workspacePath ?? workspacePath,
  recentWorkspacePaths: [workspacePath, "/home/anna/notes"],
  sidebarWidth: 224,
  chatRuntime: state.chat ? "legacy" : "acp",
}

const { getAll } = fakeServices.settings!
const status = fakeServices.gateway!.status!
const entry = {
  key: sessionKey,
  label: "Move the pricing table to CSS grid",
  updatedAt: Date.now(),
  workspacePath: state.workspacePath ?? workspacePath,
}
const others = () =>
  listSessions().sessions.filter(
    ({ workspacePath }) => !(state.hidesUnavailableChats && workspacePath?.endsWith("gone")),
  )
Object.assign(fakeServices.settings!, { getAll: () => ({ ...getAll!(), ...settings }) })
Object.assign(fakeServices.files!, {
  resolveWorkspaceContext: (folders: { workspaceRoot: string }) => ({
    ok: !folders.workspaceRoot.endsWith("gone"),
    ...folders,
  }),
  // Never resolves, so that attachments stay in the state "staging".
  stagePaths: () => new Promise(() => {}),
})
Object.assign(fakeServices.chat!, {
  ...(state.refusal && { sendAcpPrompt: () => ({ success: false, error: state.refusal }) }),
})
Object.assign(fakeServices.gateway!, {
  status: () => ({ ...status(), ...(state.gateway && { state: state.gateway }) }),
  rpc: ({ method }: { method: string }) =>
    // A chat's history would replace the shown messages, so its request never resolves.
    method.startsWith("chat.") && state.chat?.messages?.length
      ? new Promise(() => {})
      : { sessions: state.isNew ? others() : [entry, ...others()], admissions: [] },
})

useSettingsStore.setState(settings)
setDraft({ text: state.draft ?? "", attachments: state.attachments ?? [], returned: [] })
setChat({
  currentSessionKey: sessionKey,
  sessions: [state.isNew ? { key: sessionKey, createdLocally: true } : entry],
  ...state.chat,
})
if (state.session) sessionStore.setState(state.session)

applyTheme(theme)
await initTranslations(language)
const buttonToPress =
  state.press && i18next.t(state.press as "composer.send", { ns: "chat", ...state.pressValues })
Object.assign(window, { stateNames: Object.keys(chatStates), buttonToPress, comeToRest })
await loadFont()
createRoot(document.getElementById("root")!).render(
  <StrictMode>
    <HashRouter>
      <AppRoot />
    </HashRouter>
  </StrictMode>,
)
