import { useTranslation } from "react-i18next"
import type { ChannelConfigField, ChannelType } from "./catalog.ts"

/** The texts of a messenger's own. Which of them there are tells the catalogue. */
export function useMetaText(channelType: ChannelType) {
  const { t } = useTranslation("channels")
  return {
    description: t(`meta.${channelType}.description`),
    guide: t(`meta.${channelType}.docsUrl`),
    instructions: t(`meta.${channelType}.instructions`, { returnObjects: true }) as string[],
    // Only a placeholder may be missing. Any other text that was forgotten shows as its key.
    ofField: ({ key, texts }: ChannelConfigField, part: "label" | "placeholder" | "description") =>
      t(
        `${texts ?? `meta.${channelType}.fields.${key}`}.${part}` as "title",
        part === "placeholder" ? { defaultValue: "" } : {},
      ),
  }
}
