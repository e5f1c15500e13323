import "../styles.css"
import { Monitor, Moon, Sun } from "lucide-react"
import { type ReactNode, StrictMode, useLayoutEffect, useState } from "react"
import { createRoot } from "react-dom/client"
import type { Theme } from "../../common/app-settings.ts"
import { loadFont } from "../core/font.ts"
import { initTranslations } from "../core/i18n.ts"
import { applyTheme } from "../core/theme.ts"
import { ToastArea } from "../ui/toast-area.tsx"
import { ToggleButtons } from "../ui/toggle-buttons.tsx"
import { TooltipProvider } from "../ui/tooltip.tsx"
import { Buttons, Fields, Switches } from "./widgets/controls.tsx"
import { Badges, Cards, EmptyStates, Skeletons } from "./widgets/display.tsx"
import { Callouts, Choices, Forms } from "./widgets/forms.tsx"
import { Lists, Sections, TabViews } from "./widgets/lists.tsx"
import { Media } from "./widgets/media.tsx"
import { Messages } from "./widgets/messages.tsx"
import { Messengers } from "./widgets/messengers.tsx"
import { Dialogs, Menus, Toasts } from "./widgets/overlays.tsx"

const sections: Record<string, () => ReactNode> = {
  Buttons,
  "Text fields and selects": Fields,
  Switches,
  "Fields of a form": Forms,
  Choices,
  Notices: Callouts,
  "Menus and tooltips": Menus,
  Dialogs,
  Messengers,
  Toasts,
  Badges,
  Cards,
  Skeletons,
  Sections,
  "Search, filter and table": Lists,
  Tabs: TabViews,
  "Empty state": EmptyStates,
  "Media and files of a message": Media,
  Messages,
}

/** Every widget in every state, to look at and to try by keyboard. */
function WidgetsPage() {
  const [theme, setTheme] = useState<Theme>(location.hash === "#dark" ? "dark" : "light")
  useLayoutEffect(() => applyTheme(theme), [theme])
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[51rem] px-8 py-7">
        <header className="mb-2 flex items-center justify-between">
          <h1 className="text-[20px] font-semibold">Widgets</h1>
          <ToggleButtons
            aria-label="Theme"
            value={theme}
            onChange={setTheme}
            options={[
              { value: "light", label: "Light", icon: Sun },
              { value: "dark", label: "Dark", icon: Moon },
              { value: "system", label: "System", icon: Monitor },
            ]}
          />
        </header>
        {Object.entries(sections).map(([title, Section]) => (
          <section key={title} className="border-line border-t py-4">
            <h2 className="mb-3 font-medium text-[12px] text-faint">{title}</h2>
            <Section />
          </section>
        ))}
      </main>
      <ToastArea theme={theme} />
    </TooltipProvider>
  )
}

initTranslations("en")
await loadFont()
createRoot(document.getElementById("root")!).render(
  <StrictMode>
    <WidgetsPage />
  </StrictMode>,
)
