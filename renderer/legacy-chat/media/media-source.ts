/** A picture, film or sound of a message. */
export interface MediaSource {
  src: string
  fileName: string
  filePath?: string
  /** Without the head of a data URL. */
  base64?: string
  mimeType: string
  /** The address stands in a text: nothing is asked of it before the user wants to see it. */
  waits?: boolean
}

export interface MediaCardProps {
  media: MediaSource
  onPreview: (media: MediaSource) => void
}
