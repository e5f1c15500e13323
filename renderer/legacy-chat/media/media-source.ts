/** An image, video or sound of a message. */
export interface MediaSource {
  src: string
  fileName: string
  filePath?: string
  /** The data alone, without the head of a data URL. */
  base64?: string
  mimeType: string
  /** Set if the URL comes from an agent's text: it isn't requested before the user has agreed. */
  needsConsent?: boolean
}

export interface MediaCardProps {
  media: MediaSource
  onPreview: (media: MediaSource) => void
}
