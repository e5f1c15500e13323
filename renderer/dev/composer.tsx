/*
 * Shows the real composer and toolbar on a page of their own, with switches for the conditions
 * that the app would otherwise set. The import of the fake services patches them as a side effect,
 * before the components are loaded. The page is rendered last, after the translations, the font
 * and both stores are ready. From then on, `ComposerPage` holds the switches, the sent messages
 * and the chosen folder, and hands them to the composer as props.
 */
import "../styles.css"
import "./composer-services.ts"
import { StrictMode, useLayoutEffect, useState } from "react"
import { createRoot } from "react-dom/client"
import { useChatStore } from "../chat-state/use-chat-store.ts"
import { ChatComposer } from "../chat-view/composer/composer.tsx"
import { ChatToolbar } from "../chat-view/toolbar.tsx"
import { loadFont } from "../core/font.ts"
import { initTranslations } from "../core/i18n.ts"
import { useAgentsStore } from "../core/stores/agents.ts"
import { useGatewayStore } from "../core/stores/gateway.ts"
import { applyTheme } from "../core/theme.ts"
import { Switch } from "../ui/switch.tsx"
import { ToastArea } from "../ui/toast-area.tsx"
import { TooltipProvider } from "../ui/tooltip.tsx"
import * as gestures from "./composer-gestures.ts"

/**
 * Read once at load, so a changed hash takes effect only after a reload.
 */
const theme = location.hash === "#dark" ? "dark" : "light"
/**
 * `as const` turns the names into a union type, so `isOn` rejects a misspelt one at compile time.
 */
const switches = ["Responding", "Disabled", "Refuse messages", "Other chat", "Locked workspace"] as const

/** The composer in every state, to look at and to try by keyboard. Sent messages appear above it. */
function ComposerPage() {
  // Holds the names of the switches that are on.
  const [on, setOn] = useState<readonly string[]>([])
  const [sent, setSent] = useState<string[]>([])
  const [workspace, setWorkspace] = useState("/home/you/site-redesign")
  // A layout effect runs before the browser paints, so the page doesn't first appear in the other
  // theme.
  useLayoutEffect(() => applyTheme(theme), [])
  const isOn = (name: (typeof switches)[number]) => on.includes(name)
  const turn = (name: string, isChosen: boolean) => {
    setOn(isChosen ? [...on, name] : on.filter(other => other !== name))
    // This switch also acts outside the page: it moves the chat store to "agent:main:other", and
    // back to "agent:main:main" when it is turned off.
    if (name === "Other chat")
      useChatStore.getState().switchSession(`agent:main:${isChosen ? "other" : "main"}`)
  }
  return (
    <TooltipProvider>
      <main className="mx-auto flex h-screen max-w-[42rem] flex-col">
        <header className="flex justify-end py-2">
          <ChatToolbar questionDirectoryCount={2} onToggleQuestionDirectory={() => {}} />
        </header>
        <div className="flex flex-wrap gap-4 py-4 text-[12px] text-muted">
          {switches.map(name => (
            <span key={name} className="flex items-center gap-2">
              <Switch aria-label={name} checked={isOn(name)} onChange={value => turn(name, value)} />
              {name}
            </span>
          ))}
        </div>
        <pre data-testid="sent" className="min-h-0 flex-1 overflow-y-auto font-sans">
          {sent.join("\n")}
        </pre>
        <ChatComposer
          onSend={async (text, attachments = [], target) => {
            // Returning false tells the composer that the message was refused, and nothing is
            // added to the list.
            if (isOn("Refuse messages")) return false
            const names = attachments.map(({ fileName }) => `[${fileName}]`)
            setSent(all => [...all, [text, ...names, target && `@${target}`].filter(Boolean).join(" ")])
            return true
          }}
          onStop={() => turn("Responding", false)}
          sending={isOn("Responding")}
          disabled={isOn("Disabled")}
          workspaceLabel={workspace.split("/").at(-1)}
          workspacePath={workspace}
          workspaceOptions={["site-redesign", "letters"].map(label => ({
            label,
            path: `/home/you/${label}`,
          }))}
          workspaceReadOnly={isOn("Locked workspace")}
          onSelectWorkspace={setWorkspace}
        />
      </main>
      <ToastArea theme={theme} />
    </TooltipProvider>
  )
}

// Puts the gestures on `window`, so a test or the console can call `dropFiles` and the others by
// name.
Object.assign(window, gestures)
initTranslations("en")
await loadFont()
// Both stores are filled before the first render, so the components don't start with empty ones.
await Promise.all([useGatewayStore.getState().init(), useAgentsStore.getState().fetchAgents()])
createRoot(document.getElementById("root")!).render(
  <StrictMode>
    <ComposerPage />
  </StrictMode>,
)
