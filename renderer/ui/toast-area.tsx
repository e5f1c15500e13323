import type { CSSProperties } from "react"
import { useTranslation } from "react-i18next"
import { Toaster } from "sonner"
import { useToastPlacement } from "./use-toast-placement.ts"

const tone = (kind: string, color: string) => ({
  [`--${kind}-bg`]: `var(--${color}-soft)`,
  [`--${kind}-border`]: `color-mix(in oklab, var(--${color}) 25%, var(--${color}-soft))`,
  [`--${kind}-text`]: `var(--${color})`,
})

// Replaces the colours of the toast library (sonner) with those of the page.
const colors = {
  "--normal-bg": "var(--surface)",
  "--normal-border": "var(--line)",
  "--normal-text": "var(--ink)",
  ...tone("success", "ok"),
  ...tone("info", "accent"),
  ...tone("warning", "warn"),
  ...tone("error", "danger"),
  "--border-radius": "0.75rem",
  fontFamily: "inherit",
  zIndex: 99999,
} as CSSProperties

export function ToastArea({ theme }: { theme: "light" | "dark" | "system" }) {
  const { t } = useTranslation("common")
  useToastPlacement()
  return (
    <Toaster
      position="bottom-right"
      offset={16}
      containerAriaLabel={t("notifications")}
      richColors
      closeButton
      theme={theme}
      className="tessro-toaster"
      style={colors}
      toastOptions={{
        closeButtonAriaLabel: t("actions.close"),
        // An open dialog turns off the pointer for the rest of the page.
        className: "pointer-events-auto",
        // A scheduled task's result can be pages long.
        classNames: { content: "max-h-[40vh] overflow-y-auto text-pretty whitespace-pre-line" },
      }}
    />
  )
}
