import { largeValuePath, pieceBytes } from "../page/messages.ts"
import type { PageRequestHandler } from "../window/page-requests.ts"

interface LargeValue {
  bytes: Uint8Array
  /** The number of bytes that the page hasn't fetched yet. */
  left: number
}

/** Keeps byte arrays that are too large for a message until the page has fetched them. */
export class LargeValues {
  #values = new Map<number, LargeValue[]>()
  #lastId = 0

  /** Returns the id with which the page fetches the values. */
  keep(values: Uint8Array[]): number {
    const unfetched = values.map(bytes => ({ bytes, left: bytes.length }))
    this.#values.set(++this.#lastId, unfetched)
    return this.#lastId
  }

  drop(id: number): void {
    this.#values.delete(id)
  }

  clear(): void {
    this.#values.clear()
  }

  serve: PageRequestHandler = ({ url }) => {
    if (!url.pathname.startsWith(largeValuePath)) return undefined
    const [id = 0, index = 0, start = 0] = url.pathname.slice(largeValuePath.length).split("/").map(Number)
    const values = this.#values.get(id)
    const value = values?.[index]
    if (!value) return { status: 404 }
    const body = value.bytes.subarray(start, start + pieceBytes)
    value.left -= body.length
    if (values.every(({ left }) => left <= 0)) this.drop(id)
    return { body }
  }
}
