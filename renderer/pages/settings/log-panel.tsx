import { useLayoutEffect, useRef, useState } from "react"
import { hostApi } from "../../core/host/host-api.ts"
import { Button } from "../../ui/button.tsx"
import { ProgramOutput } from "./program-output.tsx"

interface LogPanelProps {
  /** From `useRecentLog`. */
  log: string
  texts: {
    title: string
    openFolder: string
    close: string
    /** Shown if the log is empty. */
    empty: string
  }
  onClose: () => void
}

export function LogPanel({ log, texts, onClose }: LogPanelProps) {
  const lines = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `log` scrolls to the newest lines of each new text.
  useLayoutEffect(() => {
    lines.current?.scrollTo({ top: lines.current.scrollHeight })
  }, [log])

  return (
    <div className="p-3.5">
      <div className="mb-2.5 flex items-center gap-2">
        <h3 className="min-w-0 flex-1 truncate font-medium">{texts.title}</h3>
        <Button variant="ghost" size="sm" onClick={() => openLogFolder().catch(() => {})}>
          {texts.openFolder}
        </Button>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {texts.close}
        </Button>
      </div>
      <ProgramOutput ref={lines} role="log" aria-label={texts.title} className="max-h-[268px]">
        {log || texts.empty}
      </ProgramOutput>
    </div>
  )
}

/** `log` is null while the panel is closed. Closing it returns the focus to the button that opened it. */
export function useRecentLog() {
  const [log, setLog] = useState<string | null>(null)
  const button = useRef<HTMLButtonElement>(null)
  return {
    log,
    buttonProps: {
      ref: button,
      "aria-expanded": log !== null,
      onClick: async () => setLog(await readRecentLog()),
    },
    closeLog: () => {
      setLog(null)
      button.current?.focus()
    },
  }
}

/** Never rejects: if the log can't be loaded, the text says so. */
const readRecentLog = () =>
  hostApi.logs.recent(100).then(
    ({ content }) => content,
    () => "(Failed to load logs)",
  )

async function openLogFolder() {
  const { dir } = await hostApi.logs.dir()
  if (dir) await hostApi.shell.showItemInFolder(dir)
}
