import type { Config } from '../config'
import type { Database } from '../database/database'
import type { SendSms } from '../messages/smsSender'
import type { FetchPublic } from './fetchPublic'

/** What every route may stand on. */
export interface Ground {
  config: Config
  database: Database
  sendSms: SendSms
  /** Tests put a stand-in in the place of the addresses that others name. */
  fetchPublic?: FetchPublic
  /** The built application. */
  applicationDir: string
}
