/** One stay of a person on one device, as the server lists it. */
export interface OnlineSession {
  session_id: string
  user_id: number
  user_name: string
  role: string | null
  device: string
  platform: string | null
  /** Null until the device has told its id. */
  client_device_id: string | null
  connected_at: string
  last_seen_at: string
  /** Null while online. */
  disconnected_at: string | null
  /** The same person is online on another device too. */
  duplicate: boolean
  /** This person may no longer sign in on this device. */
  revoked: boolean
}

export interface PresenceRecord extends OnlineSession {
  /** Where it was seen, see `presenceScopeKey`. */
  scope: string
}

/** What a device remembers of the branches that it worked in. */
export interface KnownPresence {
  /** Places that it has looked at before. */
  primedScopes: Record<string, true>
  /** The newest sign-in first. */
  records: PresenceRecord[]
}

export interface DeviceBlock {
  user_id: number
  user_name: string
  client_device_id: string
  device_label: string | null
  blocked_at: string
}

const REMEMBERED_MS = 7 * 24 * 3_600_000

export const presenceScopeKey = (place: { business_id?: number | null; branch_id?: number | null }) =>
  `${place.business_id ?? 0}:${place.branch_id ?? 0}`

const deviceOf = (session: OnlineSession) =>
  `${session.user_id} ${session.client_device_id ?? session.session_id}`

/**
 * Takes over who is online in a branch now, and the server's history where the answer has one. Arrivals are those who
 * were not there at the last look; the first look at a branch knows none.
 */
export function takeSessions(
  known: KnownPresence,
  scope: string,
  { online, history }: { online: OnlineSession[]; history?: OnlineSession[] },
  now = Date.now(),
): { known: KnownPresence; arrivals: OnlineSession[] } {
  const before = known.records.filter(record => record.scope === scope)
  const wereOnline = new Set(before.filter(isOnline).map(deviceOf))
  const areOnline = new Set(online.map(deviceOf))
  const sessions = history ?? [
    ...before.map(record => (areOnline.has(deviceOf(record)) ? record : ended(record))),
    ...online,
  ]
  const current = new Map(sessions.map(session => [session.session_id, { ...session, scope }]))
  const oldest = new Date(now - REMEMBERED_MS).toISOString()
  return {
    known: {
      primedScopes: { ...known.primedScopes, [scope]: true },
      records: [...known.records.filter(record => record.scope !== scope), ...current.values()]
        .filter(({ last_seen_at }) => last_seen_at >= oldest)
        .sort((a, b) => b.connected_at.localeCompare(a.connected_at)),
    },
    arrivals: known.primedScopes[scope] ? online.filter(session => !wereOnline.has(deviceOf(session))) : [],
  }
}

export const isOnline = (session: OnlineSession) => session.disconnected_at === null

/** Nobody knows when a session ended that was simply gone at the next look; it was alive when last seen. */
const ended = <Session extends OnlineSession>(session: Session): Session =>
  isOnline(session) ? { ...session, disconnected_at: session.last_seen_at } : session

export interface PresenceDevice extends Omit<OnlineSession, 'session_id' | 'duplicate' | 'connected_at'> {
  client_device_id: string
}

/** One row for each device of a person, those online first. A blocked one stays until it is unblocked. */
export function listDevices(history: OnlineSession[], blocks: DeviceBlock[]): PresenceDevice[] {
  const blocked = blocks.map(({ blocked_at, device_label, ...block }) => ({
    ...block,
    device: device_label ?? 'Unknown device',
    platform: null,
    role: null,
    last_seen_at: blocked_at,
    disconnected_at: blocked_at,
    revoked: true,
  }))
  const newestFirst = [
    ...history.filter(isOnline),
    ...history.filter(session => !isOnline(session)),
    ...blocked,
  ]
  const devices = new Map<string, PresenceDevice>()
  for (const { client_device_id, ...session } of newestFirst) {
    const key = `${session.user_id} ${client_device_id}`
    if (client_device_id && !devices.has(key)) devices.set(key, { ...session, client_device_id })
  }
  return [...devices.values()].sort(
    (a, b) =>
      Number(b.disconnected_at === null) - Number(a.disconnected_at === null) ||
      a.user_name.localeCompare(b.user_name),
  )
}

export interface PersonHistory {
  user_id: number
  name: string
  latest: OnlineSession
  earlier: OnlineSession[]
}

/** Those who signed in last come first, as the history itself does. */
export function groupPresenceHistory(history: OnlineSession[]): PersonHistory[] {
  const people = new Map<number, PersonHistory>()
  for (const session of history) {
    const { user_id, user_name } = session
    const person = people.get(user_id)
    if (person) person.earlier.push(session)
    else people.set(user_id, { user_id, name: user_name, latest: session, earlier: [] })
  }
  return [...people.values()]
}

export function countOtherOnlineUsers(
  live: Pick<OnlineSession, 'user_id'>[],
  userId?: number | null,
): number {
  return new Set(live.map(({ user_id }) => user_id).filter(id => id !== userId)).size
}
