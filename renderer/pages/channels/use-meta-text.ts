import { useTranslation } from "react-i18next"
import type { ChannelConfigField, ChannelType } from "./catalog.ts"

/** Returns the translated texts of one messenger. The catalogue says which of them exist. */
export function useMetaText(channelType: ChannelType) {
  const { t } = useTranslation("channels")
  return {
    description: t(`meta.${channelType}.description`),
    guide: t(`meta.${channelType}.docsUrl`),
    instructions: t(`meta.${channelType}.instructions`, { returnObjects: true }) as string[],
    // Only placeholders are optional. Any other missing text shows as its key.
    fieldText: ({ key, texts }: ChannelConfigField, part: "label" | "placeholder" | "description") =>
      t(
        `${texts ?? `meta.${channelType}.fields.${key}`}.${part}` as "title",
        part === "placeholder" ? { defaultValue: "" } : {},
      ),
  }
}
