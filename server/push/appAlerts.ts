import type { Database, Queries } from '../database/database'

/** A phone that was off for long shows the newest of each kind, and says that there were more. */
const MOST_ALERTS = 100
const MORE = {
  title: 'Many notifications',
  body: `More than ${MOST_ALERTS} of one kind came in. Not all are shown: please look into reports and lists.`,
  url: '?page=reports',
}

export interface AppAlert {
  id: number
  title: string
  body: string
  notification_type?: string
  /** Under the application's folder. */
  url?: string
  timestamp: number
}

const OF_ITS_KIND = `notice->'notification_type' is not distinct from $2::jsonb->'notification_type'`

/** False when the phone has signed out meanwhile. */
export async function keepForApp(database: Database, endpoint: string, notice: object): Promise<boolean> {
  const kept = await database.transaction(async tx => {
    // Two at once would each make room for one only.
    await tx.query('select from push_subscriptions where endpoint = $1 for update', [endpoint])
    return tx.query(
      `with known as (select from app_alerts where endpoint = $1 and notice->>'title' = $4::jsonb->>'title'),
     surplus as (
       delete from app_alerts where endpoint = $1 and ${OF_ITS_KIND} and id <= (
         select id from app_alerts where endpoint = $1 and ${OF_ITS_KIND} order by id desc offset $3 limit 1) returning id)
     insert into app_alerts (endpoint, notice)
     select endpoint, told from push_subscriptions, unnest(array[$2::jsonb, $4::jsonb]) with ordinality as one(told, place)
      where endpoint = $1 and (place = 1 or exists (select from surplus) and not exists (select from known))
      returning id`,
      [endpoint, JSON.stringify(notice), MOST_ALERTS - 1, JSON.stringify({ ...MORE, timestamp: Date.now() })],
    )
  })
  return kept.length > 0
}

/** What the phone has not shown yet, oldest first. Numbers may appear out of order, so it names each that it has shown. */
export async function readAppAlerts(
  queries: Queries,
  endpoint: string,
  shown: number[],
): Promise<AppAlert[]> {
  await queries.query(
    `delete from app_alerts where endpoint = $1 and (id = any($2) or created_at < now() - interval '1 day')`,
    [endpoint, shown],
  )
  const waiting = await queries.query<{ id: number; notice: Omit<AppAlert, 'id'> }>(
    'select id, notice from app_alerts where endpoint = $1 order by id',
    [endpoint],
  )
  return waiting.map(({ id, notice }) => ({ ...notice, id }))
}
