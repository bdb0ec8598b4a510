export type Row = Readonly<Record<string, unknown>>

/** What this device did to a record and the server has not confirmed yet. */
export interface Waiting {
  /** The changed fields, with the values that stand here. */
  fields: Row
  /** It was deleted here. */
  isDeleted: boolean
  /** What unsent sales and movements add to a product's stock or, below 0, take from it. */
  stockChange: number
  /** The same of unsent transactions and the balance of an account or a customer. */
  balanceCents?: number
}

export const NOTHING_WAITS: Waiting = { fields: {}, isDeleted: false, stockChange: 0 }

/** The server's record with what waits here. Fields that it does not have are this device's own notes and stay. */
export function overlay(stored: Row | null, incoming: Row, { fields }: Waiting): Row {
  return { ...stored, ...incoming, ...fields }
}
