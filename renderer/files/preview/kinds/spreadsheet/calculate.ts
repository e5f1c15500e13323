import { type CellObject, SSF, utils, type WorkSheet } from "@e965/xlsx"

/** A column of running totals, each a sum from the first row on, reads its first cells thousands of times. */
const maxReads = 2_000_000
/** Formulas that wait for each other's results. Circular ones would never end. */
const maxDepth = 200

/**
 * Returns a function that sets the result of a formula's cell, if the formula only adds, subtracts, multiplies and
 * divides. Files that a script has written have no results. Other formulas stay without one: a wrong number is worse.
 */
export function calculator(sheet: WorkSheet): (cell: CellObject) => void {
  const failed = new Set<CellObject>()
  let reads = 0
  let depth = 0

  function calculate(cell: CellObject) {
    if (failed.has(cell) || depth >= maxDepth) return
    depth++
    try {
      Object.assign(cell, { v: resultOf(cell.f!, valueAt), t: "n" })
    } catch {
      failed.add(cell)
    }
    depth--
  }

  function valueAt(row: number, column: number): CellObject["v"] {
    const cell = sheet["!data"]?.[row]?.[column]
    if (cell?.t === "z" && cell.f) calculate(cell)
    const { t = "z", f, z } = cell ?? {}
    // A sum of dates or hours would need a format of its own, and programs disagree about a sum with TRUE.
    const isKnown = t === "s" || (t === "z" && !f) || (t === "n" && !(z && SSF.is_date(z)))
    if (!isKnown || ++reads > maxReads) throw new Error("Not known")
    return cell?.v
  }

  return calculate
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
      // As in spreadsheet programs, 0.3 - 0.1 - 0.2 is 0.
      result = Math.abs(result + next) < Math.abs(next) * 1e-14 ? 0 : result + next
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
    return utils.decode_cell(rest.shift()!)
  }

  function sumOfCells(): number {
    let result = 0
    check(take("("))
    do {
      const first = cell()
      const last = take(":") ? cell() : first
      check(first.r <= last.r && first.c <= last.c)
      for (let row = first.r; row <= last.r; row++)
        for (let column = first.c; column <= last.c; column++) {
          const value = valueAt(row, column)
          if (typeof value === "number") result += value
        }
    } while (take(","))
    check(take(")"))
    return result
  }

  const result = sum()
  check(!rest.length && Number.isFinite(result))
  return result
}
