/*
 * Importing this module is enough to use it: it changes the shared `fakeServices` object in place.
 * The groups `files` and `dialog` are replaced as a whole, while `providers` keeps its other
 * actions.
 */
import type { StagedAttachment } from "../../common/file-refs.ts"
import { fakeServices } from "./fake-services.ts"

/** Simulates a main process that offers models, and accepts every attachment whose path doesn't contain "missing". */

const image =
  "data:image/svg+xml;utf8,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 8 8'><path fill='teal' d='M0 0h8v8H0z'/><path fill='gold' d='m0 8 4-6 4 6z'/></svg>"

/**
 * Every image gets the same drawing as its preview, and other files get null.
 */
function staged(stagedPath: string, fileName: string, mimeType: string): StagedAttachment {
  const preview = mimeType.startsWith("image/") ? image : null
  return { id: crypto.randomUUID(), fileName, mimeType, fileSize: 48_200, stagedPath, preview }
}

const mimeTypes: Record<string, string> = { png: "image/png", pdf: "application/pdf", md: "text/markdown" }

function stage(path: string): StagedAttachment {
  // The error leaves the `map` in `stagePaths`, so one missing path rejects the whole selection.
  if (path.includes("missing")) throw new Error("No such file")
  const fileName = path.split("/").at(-1)!
  // "notes.md" gives "md" and so "text/markdown". A name without a dot, such as "letters", has no
  // second part and counts as a folder.
  const mimeType = mimeTypes[fileName.split(".")[1] ?? ""] ?? "application/x-directory"
  // The random folder keeps two files of the same name apart.
  return staged(`/staging/${crypto.randomUUID()}/${fileName}`, fileName, mimeType)
}

Object.assign(fakeServices, {
  files: {
    stagePaths: ({ filePaths }: { filePaths: string[] }) => filePaths.map(stage),
    stageBuffer: ({ fileName, mimeType }: StagedAttachment) =>
      staged(`/staging/${fileName}`, fileName, mimeType),
  },
  dialog: {
    open: () => ({ canceled: false, filePaths: ["/home/you/notes.md", "/home/you/Report of the year.pdf"] }),
  },
  providers: {
    ...fakeServices.providers,
    accounts: () => [
      {
        id: "local",
        vendorId: "ollama",
        label: "Local models",
        authMode: "local",
        enabled: true,
        isDefault: true,
        model: "qwen3-coder",
        fallbackModels: ["a-model-with-a-name-that-is-far-too-long-for-its-place", "gemma3"],
        createdAt: "",
        updatedAt: "",
      },
    ],
  },
})
// Replaces just this one action, so the gateway's other answers stay. It requires that
// `fakeServices` already has a gateway.
fakeServices.gateway!.rpc = () => ({})
