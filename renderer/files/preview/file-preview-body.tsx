import { type KeyboardEvent, type ReactNode, useEffect, useState } from "react"
import { isTextDiffable } from "../file-types.ts"
import { isNamedByPath, type PreviewFile, previewFileKey } from "../preview-file.ts"
import { Changes } from "./changes.tsx"
import { ConflictDialog } from "./conflict-dialog.tsx"
import { FileViews } from "./file-views.tsx"
import { previewKindOf } from "./kinds/index.ts"
import type { PreviewPlace } from "./kinds/kind.ts"
import { PreviewHeader } from "./preview-header.tsx"
import { Problem } from "./problem.tsx"
import { useEditedText } from "./use-edited-text.ts"
import { useLoadedFile } from "./use-loaded-file.ts"

interface FilePreviewBodyProps {
  file: PreviewFile
  readOnly?: boolean
  /** Makes the header smaller. */
  compact?: boolean
  leadingHeader?: ReactNode
  trailingHeader?: ReactNode
  /** A file can only be edited in the mode "full", and only if its path alone identifies it. */
  mode?: "full" | "preview" | "diff"
  hideHeader?: boolean
  place?: PreviewPlace
  /** Called with whether there are unsaved changes. */
  onDirtyChange?: (isDirty: boolean) => void
}

/** Shows the content of a file, or what an agent has changed in it. */
export const FilePreviewBody = (props: FilePreviewBodyProps) =>
  props.mode === "diff" ? (
    <ChangedFile {...props} />
  ) : (
    <OpenedFile key={previewFileKey(props.file)} {...props} />
  )

function ChangedFile({ file, hideHeader, compact, leadingHeader, trailingHeader }: FilePreviewBodyProps) {
  return (
    <div className="flex h-full flex-col bg-surface">
      {!hideHeader && (
        <PreviewHeader file={file} compact={compact} leading={leadingHeader} trailing={trailingHeader} />
      )}
      <div className="min-h-0 flex-1">
        {isTextDiffable(file) ? (
          <Changes file={file} />
        ) : (
          <Problem file={file} kind={previewKindOf(file)} failure={{ ok: false, error: "unsupported" }} />
        )}
      </div>
    </div>
  )
}

function OpenedFile({
  readOnly = false,
  compact,
  leadingHeader,
  trailingHeader,
  mode = "full",
  hideHeader,
  place = "preview",
  onDirtyChange,
  ...props
}: FilePreviewBodyProps) {
  const isFixed = readOnly || mode !== "full" || !isNamedByPath(props.file)
  // A text that is being edited isn't reloaded when the caller passes a new object for its file.
  const [firstRecord] = useState(props.file)
  const file = isFixed ? props.file : firstRecord
  const kind = previewKindOf(file)
  const content = useLoadedFile(kind, file)
  const edited = useEditedText(file, content, isFixed)
  useEffect(() => onDirtyChange?.(edited.isDirty), [edited.isDirty, onDirtyChange])
  const saveByKey = (event: KeyboardEvent) => {
    if (!edited.canEdit || event.key !== "s" || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    if (edited.isDirty && !edited.isSaving) edited.save()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the editor in it.
    <div className="flex h-full flex-col bg-surface" onKeyDown={saveByKey}>
      {!hideHeader && (
        <PreviewHeader
          file={file}
          compact={compact}
          leading={leadingHeader}
          trailing={trailingHeader}
          edited={edited}
        />
      )}
      <div className="min-h-0 flex-1">
        <FileViews
          file={file}
          kind={kind}
          content={content}
          edited={edited}
          place={place}
          withChanges={mode === "full"}
        />
      </div>
      <ConflictDialog {...edited} />
    </div>
  )
}
