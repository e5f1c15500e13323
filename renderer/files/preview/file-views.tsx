import { useCallback, useState } from "react"
import { useTranslation } from "react-i18next"
import { Tabs } from "../../ui/tabs.tsx"
import { CodeViewer } from "../editor/code-viewer.tsx"
import type { PreviewFile } from "../preview-file.ts"
import { Changes } from "./changes.tsx"
import { EncodingWarning } from "./encoding-warning.tsx"
import type { PreviewKind, PreviewPlace } from "./kinds/kind.ts"
import { Loading } from "./loading.tsx"
import { Problem } from "./problem.tsx"
import { type FileTab, tabsOf } from "./tabs-of.ts"
import type { EditedText } from "./use-edited-text.ts"
import type { LoadedFile } from "./use-loaded-file.ts"

interface FileViewsProps {
  file: PreviewFile
  kind: PreviewKind
  content: LoadedFile
  edited: EditedText
  place: PreviewPlace
  withChanges: boolean
}

/** Shows one of a file's views, with tabs if there are several. */
export function FileViews(props: FileViewsProps) {
  const { file, kind, content, withChanges } = props
  const { t } = useTranslation("chat")
  const { tabs, first } = tabsOf(kind, file, withChanges)
  const [chosen, setChosen] = useState<FileTab>()
  if (!content.loaded) return <Loading />
  if (!content.loaded.ok) return <Problem file={file} kind={kind} failure={content.loaded} />
  const shown = chosen ?? first
  if (tabs.length === 1) return <FileView {...props} tab={shown} />
  return (
    <Tabs
      aria-label={file.fileName}
      value={shown}
      onChange={setChosen}
      tabs={tabs.map(value => ({
        value,
        label: t(`filePreview.tabs.${value}`),
        content: <FileView {...props} tab={value} />,
      }))}
    />
  )
}

function FileView({
  file,
  kind: { View, hasSource },
  content: { loaded, version, show },
  edited,
  place,
  tab,
}: FileViewsProps & { tab: FileTab }) {
  const onFail = useCallback(
    (error: string) => show({ ok: false, error: /password/i.test(error) ? "password" : error }),
    [show],
  )
  if (tab === "changes") return <Changes file={file} />
  if (tab === "source") {
    return (
      <EncodingWarning loaded={loaded}>
        <CodeViewer
          filePath={file.filePath}
          value={edited.text}
          readOnly={!edited.canEdit}
          onChange={edited.edit}
        />
      </EncodingWarning>
    )
  }
  if (!View || !loaded?.ok) return null
  const view = <View file={file} content={loaded.content} version={version} place={place} onFail={onFail} />
  // An HTML file is loaded again by its frame, which detects more encodings.
  return hasSource ? view : <EncodingWarning loaded={loaded}>{view}</EncodingWarning>
}
