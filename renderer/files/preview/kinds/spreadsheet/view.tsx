import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { errorMessage } from "../../../../core/errors.ts"
import { Note } from "../../../note.tsx"
import { Loading } from "../../loading.tsx"
import type { ViewProps } from "../kind.ts"
import { SheetBar } from "./sheet-bar.tsx"
import { type SheetReader, startSheetReader } from "./sheet-reader.ts"
import { SheetTable } from "./sheet-table.tsx"
import type { SheetRow, SheetSummary } from "./workbook.ts"

interface OpenedWorkbook {
  reader: SheetReader
  sheets: SheetSummary[]
}

export default function SpreadsheetView({ file, content, onFail }: ViewProps<Uint8Array>) {
  const { t } = useTranslation("chat")
  const [workbook, setWorkbook] = useState<OpenedWorkbook>()
  useEffect(() => {
    const reader = startSheetReader()
    reader.open(content).then(
      sheets => setWorkbook({ reader, sheets }),
      error => onFail(errorMessage(error)),
    )
    return () => {
      reader.end()
      setWorkbook(undefined)
    }
  }, [content, onFail])
  if (!workbook) return <Loading />
  if (!workbook.sheets.length) return <Note text={t("filePreview.sheet.empty")} />
  return <Sheets {...workbook} label={file.fileName} onFail={onFail} />
}

interface SheetsProps extends OpenedWorkbook, Pick<ViewProps<unknown>, "onFail"> {
  label: string
}

function Sheets({ reader, sheets, label, onFail }: SheetsProps) {
  const { t } = useTranslation("chat")
  const [place, setPlace] = useState({ sheet: 0, page: 0 })
  const [shown, setShown] = useState<{ sheet: number; page: number; rows: SheetRow[] }>()
  useEffect(() => {
    let isCurrent = true
    reader.page(place.sheet, place.page).then(
      rows => isCurrent && setShown({ ...place, rows }),
      error => isCurrent && onFail(errorMessage(error)),
    )
    return () => {
      isCurrent = false
    }
  }, [reader, place, onFail])
  if (!shown) return <Loading />
  return (
    <section aria-label={label} className="flex h-full flex-col">
      {shown.rows.length && sheets[shown.sheet]!.columnCount ? (
        // Another sheet begins at its top left corner; another page of the same one stays where it is.
        <SheetTable
          key={shown.sheet}
          page={shown.page}
          rows={shown.rows}
          columnCount={sheets[shown.sheet]!.columnCount}
        />
      ) : (
        <Note text={t("filePreview.sheet.emptySheet")} />
      )}
      <SheetBar sheets={sheets} place={place} onGo={setPlace} />
    </section>
  )
}
