import { Outlet } from "react-router"
import { RechargeDialogHost } from "../../account/wallet/recharge-dialog-host.tsx"
import { HtmlPreviewHost } from "../../files/html/html-preview-host.tsx"
import { cx } from "../../ui/cx.ts"
import { platform } from "../platform.ts"
import { MacDragStrip } from "./mac-drag-strip.tsx"
import { Sidebar } from "./sidebar.tsx"
import { TitleBarSlot } from "./title-bar.tsx"

/** The frame around the pages. A page fills the content area; `Page` gives it the usual margins and heading. */
export function MainLayout() {
  const system = platform()
  return (
    <div
      data-testid="main-layout"
      data-platform={system}
      className={cx("flex h-screen overflow-hidden", system !== "darwin" && "flex-col")}
    >
      <TitleBarSlot />
      <div className="flex min-h-0 flex-1">
        <Sidebar />
        <main data-testid="main-content" className="relative min-w-0 flex-1 overflow-auto">
          <MacDragStrip testId="mac-main-drag-region" className="absolute inset-x-0 top-0 z-10" />
          <Outlet />
        </main>
      </div>
      <HtmlPreviewHost />
      <RechargeDialogHost />
    </div>
  )
}
