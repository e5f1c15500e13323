import "../styles.css"
import { StrictMode, useState } from "react"
import { createRoot } from "react-dom/client"
import { loadFont } from "../core/font.ts"
import { initTranslations } from "../core/i18n.ts"
import { applyTheme } from "../core/theme.ts"
import { buildPreviewFile } from "../files/open-modes.ts"
import { FilePreviewOverlay } from "../files/preview/file-preview-overlay.tsx"
import type { PreviewFile } from "../files/preview-file.ts"
import { WorkspaceBrowser } from "../files/workspace/workspace-browser.tsx"
import { Button } from "../ui/button.tsx"
import { ToastArea } from "../ui/toast-area.tsx"
import { TooltipProvider } from "../ui/tooltip.tsx"
import { sampleFiles } from "./sample-files.ts"

/** A folder to browse, and the sheet in which its files can be edited. "#dark" in the URL selects the dark theme. */
function FilesPage() {
  const [file, setFile] = useState<PreviewFile | null>(null)
  return (
    <div className="flex h-screen text-[14px]">
      <div className="min-w-0 flex-1">
        <WorkspaceBrowser workspacePath="/home/anna/site-redesign" workspaceLabel="site-redesign" compact />
      </div>
      <div className="flex w-[300px] flex-col items-start gap-1 overflow-y-auto border-line border-l p-3">
        {Object.keys(sampleFiles).map(name => (
          <Button
            key={name}
            size="sm"
            variant="ghost"
            onClick={() => setFile(buildPreviewFile(`/home/anna/site-redesign/${name}`))}
          >
            {name}
          </Button>
        ))}
      </div>
      <FilePreviewOverlay file={file} onClose={() => setFile(null)} />
    </div>
  )
}

const theme = location.hash === "#dark" ? "dark" : "light"
applyTheme(theme)
initTranslations("en")
await loadFont()
createRoot(document.getElementById("root")!).render(
  <StrictMode>
    <TooltipProvider>
      <FilesPage />
      <ToastArea theme={theme} />
    </TooltipProvider>
  </StrictMode>,
)
