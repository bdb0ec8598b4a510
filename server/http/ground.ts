import type { Config } from '../config'
import type { Database } from '../database/database'
import type { SendSms } from '../messages/smsSender'

/** What every route may stand on. */
export interface Ground {
  config: Config
  database: Database
  sendSms: SendSms
  /** The built application. */
  applicationDir: string
}
