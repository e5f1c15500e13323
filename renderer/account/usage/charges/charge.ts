/** A charge as the platform sends it. */
export interface Charge {
  /** The `value` of a `SourceOption`. */
  source?: string | number | null
  /** JSON that can contain the model. */
  dimensionInfo?: string | null
  /** The price in coins. */
  ormicoin?: string | number | null
  /** The URL of the generated file. Those of several images are separated by commas. */
  url?: string | null
  consumptionDetail?: string | null
  createTime?: string | null
}
