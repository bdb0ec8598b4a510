import type { Queries } from '../database/database'

export const DISPLAY_CHANNEL = 'display_notices'

/** For the displays of a business, whichever server process holds them. */
export type DisplayNotice = { businessId: number } & (
  | { type: 'cart' | 'unpaired'; deviceId: string }
  | { type: 'settings' }
  | { type: 'celebrate_preview'; theme: string }
)

export async function tellDisplays(queries: Queries, notice: DisplayNotice): Promise<void> {
  await queries.query('select pg_notify($1, $2)', [DISPLAY_CHANNEL, JSON.stringify(notice)])
}
