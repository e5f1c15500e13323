import { useTranslation } from "react-i18next"
import type { FileFailure } from "../../../common/host/files.ts"
import { translateMessage } from "../../core/translate-message.ts"
import type { PreviewKind } from "./kinds/kind.ts"
import { sizeText } from "./size-text.ts"

/** Whether a file exceeds the size limit of its kind. */
const isLargeFile = ({ limit }: PreviewKind, size?: number) => size !== undefined && size > limit

export function useProblemText(
  kind: PreviewKind,
  { error, size }: FileFailure,
): { title: string; hint?: string } {
  const { t } = useTranslation("chat")
  if (isLargeFile(kind, size) && ["unsupported", "tooLarge", "binary"].includes(error)) {
    return {
      title: t("filePreview.errors.largeBinaryOpenTitle"),
      hint: t("filePreview.errors.largeBinaryOpenHint", { size: sizeText(size) }),
    }
  }
  switch (error) {
    case "unsupported":
      return {
        title: t("filePreview.errors.unsupportedFormatTitle"),
        hint: t("filePreview.errors.unsupportedFormatHint"),
      }
    case "outsideSandbox":
      return {
        title: t("filePreview.errors.outsideSandboxTitle"),
        hint: t("filePreview.errors.outsideSandboxHint"),
      }
    case "password":
      return { title: t("filePreview.password.title"), hint: t("filePreview.password.hint") }
    case "tooLarge":
      return { title: t("filePreview.errors.tooLarge", { size: sizeText(size) }) }
    case "binary":
    case "noPreview":
    case "notFound":
      return { title: t(`filePreview.errors.${error}`) }
    default:
      return { title: t(kind.failure ?? "filePreview.errors.loadFailed", { error: translateMessage(error) }) }
  }
}
