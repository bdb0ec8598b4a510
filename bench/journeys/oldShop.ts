/*
 * Fills a fresh server with years of data. The shop itself is opened through the app, so its
 * sign-in works as usual; the bulk is then written by an SQL script directly into the database.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import pg from 'pg'
import { Device } from '../../e2e/support/device'
import { type NewShop, openShop } from '../../e2e/support/shop'
import { useOwnServer } from './ownServer'

/** Of the last year, 274 a day. */
const BILLS = 100_000

/** A server with a shop of three years: 50,000 products, 8,000 customers, and a whole year of bills. */
export async function useOldShop(): Promise<NewShop> {
  return fillOldShop(await useOwnServer())
}

export async function fillOldShop(folder: string): Promise<NewShop> {
  const office = await Device.start()
  const shop = await openShop(office)
  await office.end()

  // A host that is a path makes pg connect through the Unix socket in that folder.
  const database = new pg.Client({ host: join(folder, 'postgres'), user: 'tavro', database: 'postgres' })
  await database.connect()
  const { rows } = await database.query(
    'select business_id as business, (select id from branches) as branch, data->>$1 as "user" from business_users',
    ['user_id'],
  )
  const names = { ...rows[0], bills: BILLS }
  const script = await readFile(join(import.meta.dirname, 'oldShop.sql'), 'utf8')
  // Puts the ids and the count into the script: {{bills}} becomes 100000. A name without a value
  // would become the word undefined.
  await database.query(script.replace(/\{\{(\w+)\}\}/g, (_all, name) => names[name]))
  await database.query('vacuum analyze')
  await database.end()
  return shop
}
