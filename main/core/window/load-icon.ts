import { join } from "node:path"
import { app, nativeImage } from "#shell"
import type { NativeImage } from "../../../shell/types.ts"

/** Returns the first of these icons that can be loaded. */
export async function loadIcon(...names: string[]): Promise<NativeImage | undefined> {
  for (const name of names) {
    const image = await nativeImage.createFromPath(join(app.getResourcesPath(), "resources", "icons", name))
    if (!image.isEmpty()) return image
  }
  return undefined
}
