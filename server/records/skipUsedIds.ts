import type { Queries } from '../database/database'

/** Also those of online orders, by which tills know their bills, and of the parcel addresses that devices keep. */
const SEQUENCES = ['record_ids', 'shop_orders_id_seq', 'print_addresses_id_seq']

/**
 * A database that was put back to a backup would give the ids of the lost records a second time, and on the tills the
 * new records would replace the only copies of the lost ones. Nobody can tell at the start whether that has happened,
 * so every start goes on from the database's age in milliseconds, which grows faster than ids are used.
 */
export async function skipUsedIds(queries: Queries): Promise<void> {
  for (const sequence of SEQUENCES)
    await queries.query(
      `select setval('${sequence}', age.ms)
         from (select (extract(epoch from now() - min(done_at)) * 1000)::bigint as ms from migrations) age
        where age.ms > (select last_value from ${sequence})`,
    )
}
