import type { CDPSession } from "../browser/connect.ts"

const group = "tessro-bridge"
const chunkBytes = 8 * 1024 * 1024

/** Calls a method of the port that returns an array of objects, and passes each object's id to `use`. */
export async function takeObjects<T>(
  session: CDPSession,
  port: string,
  method: "takeLarge" | "takeFiles",
  id: number,
  use: (objectId: string) => Promise<T>,
): Promise<T[]> {
  const { result: list } = await session.send("Runtime.callFunctionOn", {
    objectId: port,
    functionDeclaration: "function (method, id) { return this[method](id) }",
    arguments: [{ value: method }, { value: id }],
    objectGroup: group,
  })
  const { result: members } = await session.send("Runtime.getProperties", {
    objectId: list.objectId!,
    ownProperties: true,
  })
  const objects = members.filter(({ name }) => /^\d+$/.test(name)).map(({ value }) => value!.objectId!)
  try {
    return await Promise.all(objects.map(use))
  } finally {
    for (const objectId of [list.objectId!, ...objects]) {
      session.send("Runtime.releaseObject", { objectId }).catch(() => {})
    }
  }
}

/** Reads a blob directly from the browser, without the page: 20 MiB take 0.4 s, as text they take 2 s. */
export async function readBlob(session: CDPSession, objectId: string): Promise<Uint8Array> {
  const { uuid } = await session.send("IO.resolveBlob", { objectId })
  const handle = `blob:${uuid}`
  const parts: Buffer[] = []
  let isAtEnd = false
  while (!isAtEnd) {
    const { data, eof, base64Encoded } = await session.send("IO.read", { handle, size: chunkBytes })
    parts.push(Buffer.from(data, base64Encoded ? "base64" : "utf8"))
    isAtEnd = eof
  }
  session.send("IO.close", { handle }).catch(() => {})
  return new Uint8Array(Buffer.concat(parts))
}

/** Returns the path of a file that was dropped or picked, or "" for one that a script created. */
export async function filePath(session: CDPSession, objectId: string): Promise<string> {
  const { path } = await session.send("DOM.getFileInfo", { objectId }).catch(() => ({ path: "" }))
  return path
}
