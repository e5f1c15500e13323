type IsSame = (one: unknown, other: unknown) => boolean

function haveSameFields(one: object, other: object, isSame: IsSame): boolean {
  const [before, now] = [one, other] as Record<string, unknown>[]
  return Object.keys({ ...before, ...now }).every(name => isSame(before![name], now![name]))
}

const isObject = (value: unknown): value is object => typeof value === "object" && value !== null

const isSamePart: IsSame = (one, other) =>
  one === other || (isObject(one) && isObject(other) && haveSameFields(one, other, Object.is))

/**
 * Compares the props of a row for `memo`, two levels deep. While a reply streams in, the rows are rebuilt together with
 * their lists and records, but most have the same content as before.
 */
export const isSameRow = ({ row: before }: { row: object }, { row }: { row: object }): boolean =>
  haveSameFields(before, row, isSamePart)
