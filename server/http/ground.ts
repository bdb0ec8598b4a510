import type { Config } from '../config'
import type { Database } from '../database/database'
import type { SendSms } from '../messages/smsSender'
import type { FetchPublic } from './callOutside'

/** What every route may stand on. */
export interface Ground {
  config: Config
  database: Database
  sendSms: SendSms
  /** Tests put stand-ins in the place of what others name. */
  fetchPublic?: FetchPublic
  /** The TXT records of a name, each in its parts. */
  resolveTxt?: (name: string) => Promise<string[][]>
  /** The built application. */
  applicationDir: string
}
