import type { KindFields } from '../../../common/records/fields/kindFields'
import type { Grants, Kind, KindRecords } from '../../../common/records/kinds'
import type { TableRow } from '../../storage/database/schema'

/** What every stored record carries beside the fields of its kind. */
interface Envelope {
  pk: string
  /** Null, like `server_id`, while the server does not know the record. For keys and selections see `keyOf`. */
  id: number | null
  server_id: number | null
  /** Null when the server made the record. */
  local_id: string | null
  business_id: number | null
  branch_id: number | null
  created_by?: number | null
  created_at: string
  updated_at: string
  deleted_at?: string | null
  /** Changed on this device, and not told by the server since. */
  _local_updated?: boolean
  _local_updated_at?: string
}

type Flat<Fields> = { [Name in keyof Fields]: Fields[Name] }

/** A record of one kind as it lies on this device. */
export type RecordOf<Kind extends keyof KindFields> = Flat<Envelope & KindFields[Kind]>

/** The same for every kind, also for those that only the server writes. Each grant is a row of its own here. */
export type StoredOf<K extends Kind> = K extends keyof KindFields
  ? RecordOf<K>
  : TableRow & (K extends 'user_permissions' ? Grants['items'][number] : KindRecords[K])
