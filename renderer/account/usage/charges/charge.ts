/** One charge as the platform tells it. */
export interface Charge {
  source?: string | number | null
  /** JSON, which can name the model. */
  dimensionInfo?: string | null
  ormicoin?: string | number | null
  /** What was made for it. Several pictures are divided by commas. */
  url?: string | null
  consumptionDetail?: string | null
  createTime?: string | null
}
