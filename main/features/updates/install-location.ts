import { resolve } from "node:path"
import type { App } from "../../../shell/types.ts"

const message = "用户当前程序在系统盘无法进行更新，请挪动位置到用户目录下"

/** Throws if the application can't be replaced: on macOS it has to be in the user's own folder. */
export function assertCanInstallUpdate(app: App, platform = process.platform): void {
  if (platform !== "darwin" || !app.isPackaged) return
  const home = resolve(app.getPath("home"))
  const places = [app.getPath("exe"), app.getAppPath()].filter(Boolean).map(path => resolve(path))
  if (!places.some(place => place === home || place.startsWith(`${home}/`))) throw new Error(message)
}
