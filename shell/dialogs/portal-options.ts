import { Variant } from "@jellybrick/dbus-next"
import type { FileFilter } from "../../common/host/dialog.ts"
import type { FileDialogOptions } from "./file-dialog.ts"
import { withExtension } from "./paths.ts"

/** The portal sends the dialog's result from a path that ends in this token. */
export const requestToken = "tessro"

export function portalOptions({
  mode,
  several,
  filters,
  buttonLabel,
  folder,
  fileName,
}: FileDialogOptions): Record<string, Variant> {
  return {
    handle_token: new Variant("s", requestToken),
    accept_label: new Variant("s", buttonLabel),
    current_folder: new Variant("ay", Buffer.from(`${folder}\0`)),
    ...(mode !== "folders" && { filters: new Variant("a(sa(us))", filters.map(portalFilter)) }),
    ...(mode === "save"
      ? { current_name: new Variant("s", withExtension(fileName, filters[0]!.extensions)) }
      : { multiple: new Variant("b", several), directory: new Variant("b", mode === "folders") }),
  }
}

const portalFilter = ({ name, extensions }: FileFilter) => [
  name,
  extensions.map(extension => [0, extension === "*" ? "*" : `*.${anyCase(extension)}`]),
]

const anyCase = (text: string) =>
  text.replace(/[a-z]/gi, letter => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)
