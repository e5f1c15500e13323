/*
 * Creates the application's updater, bound to its installation folder.
 */
import { app } from "../app/app.ts"
import { installationFolder } from "../app/release.ts"
import { ReleaseUpdater } from "./release-updater.ts"

export const autoUpdater = new ReleaseUpdater(app, installationFolder)
