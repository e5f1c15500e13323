import { buildSettings } from "../../../common/build-settings.ts"
import type { MenuLabels } from "../../../common/menu-labels.ts"
import type { MenuItemOptions } from "../../../shell/types.ts"

export interface AppMenuContext {
  labels: MenuLabels
  appName: string
  platform: NodeJS.Platform
  navigate(route: string): void
  newChat(): void
  openLink(url: string): void
}

const separator: MenuItemOptions = { type: "separator" }

export function appMenuTemplate(context: AppMenuContext): MenuItemOptions[] {
  const { app, file, edit, view, navigate, window, help } = context.labels
  const onMac = context.platform === "darwin"
  const withAppName = (label: string) => label.replaceAll("{{appName}}", context.appName)

  const goTo = (label: string, route: string, accelerator: string): MenuItemOptions => ({
    label,
    accelerator,
    click: () => context.navigate(route),
  })
  const link = (label: string, url: string): MenuItemOptions => ({
    label,
    enabled: url !== "",
    click: () => context.openLink(url),
  })

  const appMenu: MenuItemOptions = {
    label: context.appName,
    submenu: [
      { role: "about", label: withAppName(app.about) },
      separator,
      goTo(app.preferences, "/settings", "Cmd+,"),
      separator,
      { role: "services", label: app.services },
      separator,
      { role: "hide", label: withAppName(app.hide) },
      { role: "hideOthers", label: app.hideOthers },
      { role: "unhide", label: app.unhide },
      separator,
      { role: "quit", label: withAppName(app.quit) },
    ],
  }

  return [
    ...(onMac ? [appMenu] : []),
    {
      label: file.label,
      submenu: [
        { id: "new-chat", label: file.newChat, accelerator: "CmdOrCtrl+N", click: context.newChat },
        separator,
        onMac ? { role: "close", label: file.close } : { role: "quit", label: withAppName(app.quit) },
      ],
    },
    {
      label: edit.label,
      submenu: [
        { role: "undo", label: edit.undo },
        { role: "redo", label: edit.redo },
        separator,
        { role: "cut", label: edit.cut },
        { role: "copy", label: edit.copy },
        { role: "paste", label: edit.paste },
        ...(onMac ? [{ role: "pasteAndMatchStyle", label: edit.pasteAndMatchStyle } as const] : []),
        { role: "delete", label: edit.delete },
        ...(onMac ? [] : [separator]),
        { role: "selectAll", label: edit.selectAll },
      ],
    },
    {
      label: view.label,
      submenu: [
        { role: "reload", label: view.reload },
        { role: "forceReload", label: view.forceReload },
        { role: "toggleDevTools", label: view.toggleDevTools },
        separator,
        { role: "resetZoom", label: view.resetZoom },
        { role: "zoomIn", label: view.zoomIn },
        { role: "zoomOut", label: view.zoomOut },
        separator,
        { role: "togglefullscreen", label: view.toggleFullscreen },
      ],
    },
    {
      label: navigate.label,
      submenu: [
        goTo(navigate.dashboard, "/", "CmdOrCtrl+1"),
        goTo(navigate.chat, "/", "CmdOrCtrl+2"),
        goTo(navigate.channels, "/channels", "CmdOrCtrl+3"),
        goTo(navigate.skills, "/skills", "CmdOrCtrl+4"),
        goTo(navigate.cronTasks, "/cron", "CmdOrCtrl+5"),
        goTo(navigate.settings, "/settings", onMac ? "Cmd+," : "Ctrl+,"),
      ],
    },
    {
      label: window.label,
      submenu: [
        { role: "minimize", label: window.minimize },
        { role: "zoom", label: window.zoom },
        ...(onMac
          ? [
              separator,
              { role: "front", label: window.front } as const,
              separator,
              { role: "window", label: window.label } as const,
            ]
          : [{ role: "close", label: window.close } as const]),
      ],
    },
    {
      role: "help",
      label: help.label,
      submenu: [
        link(help.documentation, buildSettings.documentationUrl),
        link(help.reportIssue, buildSettings.issueTrackerUrl),
        separator,
        link(help.brantlixDocumentation, buildSettings.brantlixDocumentationUrl),
      ],
    },
  ]
}
