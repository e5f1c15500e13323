import { type CellObject, type Range, SSF, utils, type WorkSheet } from "@e965/xlsx"

/** Cells. A column of running totals, each a sum from the first row on, reads the first ones thousands of times. */
const maxReads = 2_000_000

/**
 * Returns a function that sets the result of a formula's cell if it has none, and if the formula only adds, subtracts,
 * multiplies and divides. Files that a script has written have no results, or with `hasPlaceholders` a 0 in place of
 * each. Other formulas stay without one: a wrong number is worse.
 */
export function calculator(sheet: WorkSheet, hasPlaceholders: boolean): (cell: CellObject) => void {
  const seen = new Set<CellObject>()
  let arrays: Range[] | undefined
  let reads = 0

  function calculate(cell: CellObject) {
    const isMissing = cell.t === "z" || cell.v === undefined || (hasPlaceholders && cell.v === 0)
    if (!(cell.f || cell.F) || !isMissing || seen.has(cell)) return
    seen.add(cell)
    // Removes a placeholder until there is a result: a circular formula has to find itself without one.
    Object.assign(cell, { v: undefined, t: "z" })
    try {
      Object.assign(cell, { v: resultOf(cell.f ?? "", valueAt), t: "n" })
    } catch {
      // The cell shows its formula.
    }
  }

  function valueAt(row: number, column: number): CellObject["v"] {
    const cell = sheet["!data"]?.[row]?.[column]
    if (cell) calculate(cell)
    const { t = "z", f, z } = cell ?? {}
    // A sum of dates or hours would need a format of its own, and programs disagree about a sum with TRUE.
    const isEmpty = t === "z" && !f && !isInArray(row, column)
    const isKnown = t === "s" || isEmpty || (t === "n" && !(z && SSF.is_date(z)))
    if (!isKnown || ++reads > maxReads) throw new Error("Not known")
    return cell?.v
  }

  /** Whether an array formula fills a cell. Without a result, all cells but the first of such a range look empty. */
  function isInArray(row: number, column: number): boolean {
    arrays ??= arrayRanges(sheet)
    return arrays.some(({ s, e }) => s.r <= row && row <= e.r && s.c <= column && column <= e.c)
  }

  return calculate
}

function arrayRanges(sheet: WorkSheet): Range[] {
  const ranges: Range[] = []
  for (const cells of sheet["!data"] ?? [])
    for (const column in cells) {
      const range = cells[column]?.F
      if (range?.includes(":")) ranges.push(utils.decode_range(range))
    }
  return ranges
}

const tokens = /SUM(?=\()|\$?[A-Z]{1,3}\$?\d+|\d+(\.\d+)?|[-+*/%():,]/g

/** Throws if a formula has anything else in it than sums and the four operations. */
function resultOf(formula: string, valueAt: (row: number, column: number) => CellObject["v"]): number {
  const rest: string[] = formula.match(tokens) ?? []
  const take = (...wanted: string[]) => (wanted.includes(rest[0]!) ? rest.shift() : undefined)
  const check = (holds: unknown) => {
    if (!holds) throw new Error("Not known")
  }
  check(rest.join("") === formula.replaceAll(" ", ""))

  function sum(): number {
    let result = product()
    for (let sign = take("+", "-"); sign; sign = take("+", "-")) {
      const next = sign === "+" ? product() : -product()
      const total = result + next
      // As in spreadsheet programs, 0.3 - 0.1 - 0.2 is 0. Whole numbers have no rounding errors, however long they are.
      const isRounding = Math.abs(total) < Math.abs(next) * 2 ** -48 && !Number.isInteger(total)
      result = isRounding ? 0 : total
    }
    return result
  }

  function product(): number {
    let result = factor()
    for (let sign = take("*", "/"); sign; sign = take("*", "/")) {
      const next = factor()
      check(sign === "*" || next)
      result = sign === "*" ? result * next : result / next
    }
    return result
  }

  function factor(): number {
    if (take("-")) return -factor()
    let result = 0
    if (take("SUM")) result = sumOfCells()
    else if (take("(")) {
      result = sum()
      check(take(")"))
    } else if (/^\d/.test(rest[0] ?? "")) result = Number(rest.shift())
    else {
      const { r, c } = cell()
      const value = valueAt(r, c) ?? 0
      check(typeof value === "number")
      result = Number(value)
    }
    while (take("%")) result /= 100
    return result
  }

  function cell() {
    check(/[A-Z]\$?\d/.test(rest[0] ?? ""))
    const place = utils.decode_cell(rest.shift()!)
    // Beyond the last cell, XFD1048576, "YTD2024" is a name that the workbook gives to something else.
    check(place.c < 2 ** 14 && place.r < 2 ** 20)
    return place
  }

  function sumOfCells(): number {
    let result = 0
    // What rounding has taken from the result (Neumaier's summation).
    let lost = 0
    check(take("("))
    do {
      const first = cell()
      const last = take(":") ? cell() : first
      check(first.r <= last.r && first.c <= last.c)
      for (let row = first.r; row <= last.r; row++)
        for (let column = first.c; column <= last.c; column++) {
          const value = valueAt(row, column)
          if (typeof value !== "number") continue
          const total = result + value
          lost += Math.abs(result) < Math.abs(value) ? value - total + result : result - total + value
          result = total
        }
    } while (take(","))
    check(take(")"))
    return result + lost
  }

  const result = sum()
  check(!rest.length && Number.isFinite(result))
  return result
}
