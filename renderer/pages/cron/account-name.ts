import i18next from "i18next"
import type { DeliveryChannel } from "./delivery-channels.ts"

/** The first account of a channel is called "default" until somebody names it. */
export const getAccountDisplayName = ({ accountId, name }: DeliveryChannel["accounts"][number]) =>
  accountId === "default" && name === accountId ? i18next.t("channels:account.mainAccount") : name
