/** Ids are numbers once the server has given them, text while only the device knows the record. */
export type Id = number | string

/** What every record carries beside its own fields. */
interface Carried {
  /** Only on a device. */
  pk?: string
  id?: Id | null
  server_id?: Id | null
  local_id?: string | null
  business_id?: Id | null
  branch_id?: Id | null
  created_by?: Id | null
  created_at?: string | null
  updated_at?: string | null
  deleted_at?: string | null
  /** Changed on this device, and not told by the server since. */
  _local_updated?: boolean
  _local_updated_at?: string
  /** An edit on this device has replaced it. */
  _local_deleted?: boolean
}

/** Devices of every age have written null for what is missing, numbers as text, and 0 and 1 for no and yes. */
type OfAnyAge<Value> =
  Value | null | (number extends Value ? string : never) | (boolean extends Value ? number | string : never)

/** A record of any age and origin, on a device or on the server: whatever a reader needs may be missing. */
export type AnyRecord<Fields> = {
  [Name in keyof (Carried & Fields)]?: Name extends keyof Carried
    ? Carried[Name]
    : OfAnyAge<(Carried & Fields)[Name]>
}
