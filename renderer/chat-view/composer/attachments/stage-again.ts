import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/** Staged copies count in one run of the application only. They stay on the disk, and can be staged themselves. */
export async function stageAgain(stagedPath: string): Promise<StagedAttachment> {
  // One by one, since a missing file fails a whole request.
  const [staged] = await hostApi.files.stagePaths({ filePaths: [stagedPath] })
  if (!staged) throw new Error("Staging failed")
  return staged
}
