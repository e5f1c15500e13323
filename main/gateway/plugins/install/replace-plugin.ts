/*
 * Builds a new copy of a plug-in in a draft folder and lets `swapFolder` put it in place. The kind
 * of source decides how dependencies are copied and which fix-ups are applied.
 */
import { copyPackageWithDeps } from "../files/copy-package.ts"
import { copyPluginWithSharedDeps } from "../files/copy-plugin.ts"
import { applyPluginFixups, applyPluginFixupsStrict } from "../files/fix-ups.ts"
import type { ManagedPlugin } from "../managed-plugins.ts"
import { getPluginDir, readInstalledVersion } from "../plugin-folder.ts"
import type { PluginSource } from "./plugin-source.ts"
import { swapFolder } from "./swap-folder.ts"

/** Installs a copy of the source. If that fails, the present plug-in stays and continues to work. */
export function replacePlugin({ id, packageName }: ManagedPlugin, source: PluginSource): void {
  swapFolder(getPluginDir(id), draft => {
    if (source.kind === "bundled") {
      copyPluginWithSharedDeps(source.dir, draft)
      applyPluginFixupsStrict(draft)
    } else {
      copyPackageWithDeps(source.dir, draft, packageName)
      applyPluginFixups(draft)
    }
    // Has to happen inside the callback: the renames follow as soon as it returns, whereas an
    // error here discards the draft and leaves the present plug-in alone.
    if (!readInstalledVersion(draft)) {
      throw new Error(
        `The plug-in in ${source.dir} is incomplete: its manifest, version or entry file is missing`,
      )
    }
  })
}
