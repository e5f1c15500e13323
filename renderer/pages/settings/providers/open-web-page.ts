import { toast } from "sonner"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/** Opens a web page in the user's browser, and shows an error if that fails. */
export function openWebPage(url: string): void {
  hostApi.shell.openExternal(url).catch(error => toast.error(errorMessage(error)))
}
