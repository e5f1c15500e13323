import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/**
 * Stages the copy of a file that was staged earlier. Staging ids are only valid until the application ends, but the
 * copies stay on the disk.
 */
export async function stageAgain(stagedPath: string): Promise<StagedAttachment> {
  // One file per request, since a missing one fails the whole request.
  const [staged] = await hostApi.files.stagePaths({ filePaths: [stagedPath] })
  if (!staged) throw new Error("Staging failed")
  return staged
}
