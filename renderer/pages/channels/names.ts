import i18next from "i18next"
import { isKnownChannel, metaOf } from "./catalog.ts"

/** The type itself when nobody here knows it. */
export const getChannelDisplayName = (channelType: string) =>
  isKnownChannel(channelType) ? metaOf(channelType).name : channelType

/** The first account of a channel is called "default" until somebody names it. */
export const getAccountDisplayName = ({ accountId, name }: { accountId: string; name: string }) =>
  accountId === "default" && name === accountId ? i18next.t("channels:account.mainAccount") : name
