import { execFileSync } from "node:child_process"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { statfs } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, extname, join } from "node:path"
import sharp from "sharp"
import { beforeEach, expect, test, vi } from "vitest"
import { readImagePreviewCache } from "./image-preview-cache.ts"
import { createStagingActions } from "./stage-files.ts"
import { createStagedAttachments } from "./staged-attachments.ts"
import type { StagingHooks } from "./staging.ts"

vi.mock("#shell", async importDouble => ({
  ...(await importDouble<object>()),
  nativeImage: (await import("../../../shell/image/native-image.ts")).nativeImage,
}))

vi.mock("node:fs/promises", async original => {
  const actual = await original<typeof import("node:fs/promises")>()
  return { ...actual, statfs: vi.fn(actual.statfs) }
})

let home: string
const make = (name: string, content: string | Buffer) => {
  writeFileSync(join(home, name), content)
  return join(home, name)
}
const image = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "red" } })
    .jpeg()
    .toBuffer()

function start(hooks?: StagingHooks) {
  const attachments = createStagedAttachments()
  return { attachments, files: createStagingActions(attachments, hooks) }
}

beforeEach(() => {
  home = realpathSync(mkdtempSync(join(tmpdir(), "staging-")))
  mkdirSync(join(home, ".brantlix"))
  vi.stubEnv("HOME", home)
  vi.stubEnv("BRANTLIX_STATE_DIR", "")
})

test("staging copies files, and refers to folders in place", async () => {
  const { attachments, files } = start()
  const text = make("Notes.TXT", "x".repeat(200_000))
  const [copy, folder] = await files.stagePaths({ filePaths: [text, home] })
  expect(copy).toMatchObject({
    fileName: "Notes.TXT",
    mimeType: "text/plain",
    fileSize: 200_000,
    preview: null,
  })
  expect(extname(copy!.stagedPath)).toBe(".TXT")
  expect(readFileSync(copy!.stagedPath, "utf8")).toBe(readFileSync(text, "utf8"))
  expect([statSync(copy!.stagedPath).mode & 0o777, statSync(dirname(copy!.stagedPath)).mode & 0o777]).toEqual(
    [0o600, 0o700],
  )
  expect([attachments.get(copy!.id), attachments.getDisplayPath(copy!.id)]).toEqual([copy!.stagedPath, text])
  expect(folder).toMatchObject({ mimeType: "application/x-directory", fileSize: 0, stagedPath: home })
  expect([attachments.get(folder!.id), attachments.getFolder(folder!.id)]).toEqual([null, home])
})

test("a large image gets a smaller preview, which is cached", async () => {
  const { files } = start()
  const small = await image(300, 200)
  const [large, own, none] = await files.stagePaths({
    filePaths: [make("l.JPG", await image(600, 400)), make("s.jpg", small), make("n.png", "no image")],
  })
  expect(own?.preview).toBe(`data:image/jpeg;base64,${small.toString("base64")}`)
  expect(none?.preview).toBe(null)
  expect(large).toMatchObject({ mimeType: "image/jpeg", preview: expect.stringMatching(/^data:image\/png;/) })
  const preview = Buffer.from(large!.preview!.split(",")[1]!, "base64")
  expect(await sharp(preview).metadata()).toMatchObject({ width: 512, height: 341 })
  expect(await readImagePreviewCache(large!.stagedPath)).toBe(large!.preview)
  expect(await readImagePreviewCache(none!.stagedPath)).toBe(null)
  const photos = await files.stagePaths({ filePaths: [make("IMG_1.HEIC", "photo"), make("b.heif", "photo")] })
  expect(photos).toMatchObject([
    { mimeType: "image/heic", preview: null },
    { mimeType: "image/heif", preview: null },
  ])
})

test("bytes are staged as a file with the extension of their type", async () => {
  const { attachments, files } = start()
  const base64 = Buffer.from("<p>").toString("base64")
  const stage = (fileName: string, mimeType?: string) =>
    files.stageBuffer({ base64, fileName, ...(mimeType !== undefined && { mimeType }) })
  const page = await stage("notes", "text/html")
  expect(page).toMatchObject({ fileName: "notes", mimeType: "text/html", fileSize: 3 })
  expect(readFileSync(page.stagedPath, "utf8")).toBe("<p>")
  expect([extname(page.stagedPath), attachments.getDisplayPath(page.id)]).toEqual([".html", null])
  expect((await stage("a.bin", "")).mimeType).toBe("application/octet-stream")
  await expect(files.stageBuffer({ fileName: "a" } as never)).rejects.toThrow("Invalid staged buffer payload")
})

test("files can be staged if the gateway's folder is a symlink", async () => {
  renameSync(join(home, ".brantlix"), join(home, "elsewhere"))
  symlinkSync(join(home, "elsewhere"), join(home, ".brantlix"))
  const [copy] = await start().files.stagePaths({ filePaths: [make("a.txt", "a")] })
  expect(copy!.stagedPath).toContain(join(home, "elsewhere", "media"))
})

test("staging a pipe or a device fails", async () => {
  const pipe = join(home, "pipe")
  execFileSync("mkfifo", [pipe])
  for (const path of [pipe, "/dev/zero"]) {
    await expect(start().files.stagePaths({ filePaths: [path] })).rejects.toThrow(
      "neither a file nor a folder",
    )
  }
})

test("a file that doesn't fit on the disk isn't even begun", async () => {
  const disk = await statfs(home)
  vi.mocked(statfs).mockResolvedValueOnce({ ...disk, bavail: 1, bsize: 1 })
  const copies = start().files.stagePaths({ filePaths: [make("film.mp4", "ab")] })
  await expect(copies).rejects.toThrow("The disk is full")
})

test("staging fails if its folder was replaced with a symlink", async () => {
  const { files } = start()
  const filePaths = [make("a.txt", "a")]
  const [first] = await files.stagePaths({ filePaths })
  const folder = dirname(first!.stagedPath)
  const before = readdirSync(folder)
  const outbound = join(home, ".brantlix", "media", "outbound")
  renameSync(outbound, join(home, "elsewhere"))
  symlinkSync(join(home, "elsewhere"), outbound)
  await expect(files.stagePaths({ filePaths })).rejects.toThrow("Invalid Tarvo staging directory")
  expect(readdirSync(folder)).toEqual(before)
})

test("staging leaves no copy behind if its folder is replaced just before the copy is written", async () => {
  const decoy = join(home, "decoy")
  mkdirSync(decoy)
  const { files } = start({
    beforeDestinationOpen({ stagingDir }) {
      renameSync(stagingDir, `${stagingDir}.old`)
      symlinkSync(decoy, stagingDir)
    },
  })
  await expect(files.stagePaths({ filePaths: [make("a.txt", "a")] })).rejects.toThrow("Invalid Tarvo staging")
  expect(readdirSync(decoy)).toEqual([])
  expect(existsSync(decoy)).toBe(true)
})
