import { useEffect, useMemo, useState } from "react"
import { useTranslation } from "react-i18next"
import { errorMessage } from "../../../../core/errors.ts"
import { EmptyMessage } from "../../../empty-message.tsx"
import { Loading } from "../../loading.tsx"
import type { ViewProps } from "../kind.ts"
import { pageRows } from "./page-rows.ts"
import { SheetBar } from "./sheet-bar.tsx"
import { type SheetReader, startSheetReader } from "./sheet-reader.ts"
import { SheetTable } from "./sheet-table.tsx"
import type { SheetRow, SheetSummary } from "./workbook.ts"

interface OpenedWorkbook {
  reader: SheetReader
  sheets: SheetSummary[]
}

export default function SpreadsheetPreview({ file, content, onFail }: ViewProps<Uint8Array>) {
  const { t } = useTranslation("chat")
  const [workbook, setWorkbook] = useState<OpenedWorkbook>()
  useEffect(() => {
    const reader = startSheetReader()
    reader.open(content).then(
      // Until then, the previous workbook stays: an agent may write the file again while the user reads it.
      sheets => setWorkbook({ reader, sheets }),
      error => onFail(errorMessage(error)),
    )
    return () => reader.end()
  }, [content, onFail])
  if (!workbook) return <Loading />
  if (!workbook.sheets.length) return <EmptyMessage text={t("filePreview.sheet.empty")} />
  return <Sheets {...workbook} label={file.fileName} onFail={onFail} />
}

interface SheetsProps extends OpenedWorkbook, Pick<ViewProps<unknown>, "onFail"> {
  label: string
}

function Sheets({ reader, sheets, label, onFail }: SheetsProps) {
  const { t } = useTranslation("chat")
  const [wanted, setWanted] = useState({ sheet: 0, page: 0 })
  const [shown, setShown] = useState<{ sheet: number; page: number; rows: SheetRow[]; columnCount: number }>()
  const place = useMemo(() => nearestPlace(sheets, wanted), [sheets, wanted])
  useEffect(() => {
    let isCurrent = true
    const { columnCount } = sheets[place.sheet]!
    reader.page(place.sheet, place.page).then(
      rows => isCurrent && setShown({ ...place, rows, columnCount }),
      error => isCurrent && onFail(errorMessage(error)),
    )
    return () => {
      isCurrent = false
    }
  }, [reader, sheets, place, onFail])
  if (!shown) return <Loading />
  return (
    <section aria-label={label} className="flex h-full flex-col">
      {shown.rows.length && shown.columnCount ? (
        // Another sheet starts at its top left corner. Another page of the same sheet keeps the scroll position.
        <SheetTable key={shown.sheet} page={shown.page} rows={shown.rows} columnCount={shown.columnCount} />
      ) : (
        <EmptyMessage text={t("filePreview.sheet.emptySheet")} />
      )}
      <SheetBar sheets={sheets} place={place} onGo={setWanted} />
    </section>
  )
}

/** Returns the wanted page, or the nearest one that exists: the file may have become shorter. */
function nearestPlace(sheets: SheetSummary[], { sheet, page }: { sheet: number; page: number }) {
  const rowCount = sheets[sheet]?.rowCount
  if (rowCount === undefined) return { sheet: 0, page: 0 }
  return { sheet, page: Math.max(0, Math.min(page, Math.ceil(rowCount / pageRows) - 1)) }
}
