import { toast } from "sonner"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/** Opens a page of a provider in the user's browser. */
export function openWebPage(url: string): void {
  hostApi.shell.openExternal(url).catch(error => toast.error(errorMessage(error)))
}
