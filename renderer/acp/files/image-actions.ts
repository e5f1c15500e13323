import type { AttachmentFileRef } from "../../../common/file-refs.ts"
import type { SaveImageRequest } from "../../../common/host/media.ts"
import { readFileAsBase64 } from "../../chat-view/composer/attachments/read-file.ts"
import { copyImageToClipboard, writeImage } from "../../chat-view/media/copy-image.ts"
import { fileUrlToPath } from "../../core/file-urls.ts"
import { hostApi } from "../../core/host/host-api.ts"
import type { AcpImagePart } from "../timeline/types.ts"
import { imageExtensionForMime, splitImageDataUrl } from "./image-types.ts"

/** Returns whether the image was copied. Images from the web can't be. */
export async function copyImage(part: AcpImagePart): Promise<boolean> {
  if (part.fileRef) return writeImage(await readOriginal(part.fileRef))
  const source = part.source.trim()
  return copyImageToClipboard({
    preview: source,
    filePath: fileUrlToPath(source),
    mimeType: mimeTypeOf(part),
  })
}

/** Returns false if the user cancels, or for an image from the web, which can't be saved. */
export async function saveImage(part: AcpImagePart): Promise<boolean> {
  const image = await imageToSave(part)
  if (!image) return false
  const extension = imageExtensionForMime(image.mimeType)
  const response = await hostApi.media.saveImage({
    ...image,
    defaultFileName: `generated-image.${extension}`,
  })
  if (!response.success && response.error) throw new Error(response.error)
  return response.success
}

async function imageToSave(
  part: AcpImagePart,
): Promise<(SaveImageRequest & { mimeType: string }) | undefined> {
  if (part.fileRef) {
    const original = await readOriginal(part.fileRef)
    return { base64: await readFileAsBase64(original), mimeType: original.type }
  }
  const source = part.source.trim()
  const filePath = fileUrlToPath(source)
  return filePath ? { filePath, mimeType: mimeTypeOf(part) } : splitImageDataUrl(source)
}

/** Reads the image's file, since the part itself may hold only a thumbnail. */
async function readOriginal(ref: AttachmentFileRef): Promise<File> {
  const file = await hostApi.files.readAttachmentBinary({ ref })
  if (!file.ok) throw new Error(file.error)
  return new File([new Uint8Array(file.data)], "picture", { type: file.mimeType })
}

function mimeTypeOf({ mimeType, source }: AcpImagePart): string {
  if (mimeType?.startsWith("image/")) return mimeType
  return splitImageDataUrl(source.trim())?.mimeType ?? "image/png"
}
