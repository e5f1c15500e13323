import { z } from "zod"
import { currentConfig } from "../../config/config.ts"
import { referencesIn } from "../../models/resolve-model.ts"
import { defineTool } from "../../tools/tool.ts"
import { imageTool, orderText } from "./transcript-texts.ts"

/** Where the chat gets the image later. Elsewhere, the call waits for it. */
const backgroundOrigins = ["acp", "chat"]

export const imageGenerate = defineTool({
  name: imageTool,
  description:
    "Makes a picture from a description. In a chat window it appears by itself, some time after your answer: do not " +
    "wait for it. You learn its path with the user's next message, so if they want more done with it, ask them to " +
    "write again once they see it. In a task the answer is its path.",
  input: z.object({
    prompt: z.string().min(1).describe("what the picture shows, and in which style"),
    size: z.string().optional().describe('width and height, for instance "1024x1024"; usually left out'),
  }),
  kind: "other",
  // In a messenger, the image would arrive as a path on this computer.
  origins: ["acp", "chat", "task"],
  title: ({ prompt }) => prompt,
  isOffered: () => referencesIn(currentConfig().agents?.defaults?.imageGenerationModel).length > 0,
  async run(imageRequest, { run, signal }) {
    if (backgroundOrigins.includes(run.origin)) {
      const { startImage } = await import("./background.ts")
      return orderText(startImage(imageRequest, run.sessionKey))
    }
    const { generateAndSaveImage } = await import("./generate-image.ts")
    return `The picture is ready: ${await generateAndSaveImage(imageRequest, run.sessionKey, signal)}`
  },
})
