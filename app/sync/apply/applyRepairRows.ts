/**
 * Stores the server's rows for records that differed, and removes other copies of them. Gives how many were stored:
 * records with a change that still waits to be sent are left alone.
 */
export async function applyRepairRows(
  _table: string,
  _rows: readonly Record<string, unknown>[],
): Promise<number> {
  throw new Error('not built yet')
}
