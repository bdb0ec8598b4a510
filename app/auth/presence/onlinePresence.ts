import { createStore } from 'zustand/vanilla'
import { callServer } from '../../foundation/api'
import { onAppEvent } from '../../foundation/events'
import { readRecordSetting } from '../../foundation/settingsStore'
import { authService } from '../authService'
import {
  type DeviceBlock,
  type KnownPresence,
  type OnlineSession,
  type PresenceRecord,
  presenceScopeKey,
  takeSessions,
} from './sessions'

const STORED_KEY = 'tavro_online_presence_v1'
const MOST_STORED = 300
const POLL_EVERY_MS = 15_000

export interface PresenceSnapshot {
  /** The place that it shows; null before the first look. */
  scope: string | null
  /** False while the server cannot be asked: then nobody here knows who is online. */
  isConnected: boolean
  live: OnlineSession[]
  /** The last seven days, the newest sign-in first. */
  history: PresenceRecord[]
  blocks: DeviceBlock[]
}

const NOTHING: PresenceSnapshot = { scope: null, isConnected: false, live: [], history: [], blocks: [] }

/** Who is signed in at the present branch. */
export const onlinePresenceStore = createStore<PresenceSnapshot>(() => NOTHING)

let isRealtimeConnected = () => true

/** The owner of the realtime socket says here whether it is connected. Without it nobody is known to be online. */
export function setRealtimeStatusSource(source: () => boolean): void {
  isRealtimeConnected = source
}

let known = readKnown()

function readKnown(): KnownPresence {
  const { primedScopes, records } = readRecordSetting(STORED_KEY) as Partial<KnownPresence> // written below
  return { primedScopes: primedScopes ?? {}, records: Array.isArray(records) ? records : [] }
}

function store(): void {
  try {
    const stored = { ...known, records: known.records.slice(0, MOST_STORED) }
    localStorage.setItem(STORED_KEY, JSON.stringify(stored))
  } catch {
    // It is asked for again after the next start.
  }
}

/** A device tells its own name a moment after it has connected. */
const listed = (sessions: OnlineSession[]) =>
  sessions.map(({ session_id, client_device_id }) => `${session_id} ${client_device_id}`).join()

interface Answer {
  sessions?: OnlineSession[]
  online?: OnlineSession[]
  history?: OnlineSession[]
  blocks?: DeviceBlock[]
}

/** Shows who is online at the present branch; `online-presence` also brings its history and the blocked devices. */
async function look(path: 'online-sessions' | 'online-presence'): Promise<void> {
  const { user } = authService
  if (!user?.branch_id) return
  const scope = presenceScopeKey(user)
  const historyHere = () => known.records.filter(record => record.scope === scope)
  const shown = onlinePresenceStore.getState()
  const blocks = shown.scope === scope ? shown.blocks : []
  // Browsers notice a lost network long before the socket does.
  if (!navigator.onLine || !isRealtimeConnected()) {
    onlinePresenceStore.setState({ scope, isConnected: false, live: [], history: historyHere(), blocks })
    return
  }

  const address = `/api/v1/sync/${path}?branch_id_param=${user.branch_id}`
  const { ok, data } = await callServer<Answer>(address, { timeoutInMs: POLL_EVERY_MS })
  const live = ok && (data.online ?? data.sessions)
  // Meanwhile somebody else may have signed in, or the same person at another branch.
  if (!live || !authService.user || presenceScopeKey(authService.user) !== scope) return

  const { history } = data
  const taken = takeSessions(known, scope, { online: live, history })
  known = taken.known
  // Most looks find the same people; a cheap tablet need not write that down four times a minute.
  if (history || listed(live) !== listed(shown.live)) store()
  onlinePresenceStore.setState({
    scope,
    isConnected: true,
    live,
    history: historyHere(),
    blocks: data.blocks ?? blocks,
  })
  const others = taken.arrivals.filter(({ user_id }) => user_id !== user.id)
  if (others.length) for (const hear of arrivalListeners) hear(others)
}

const pollOnlinePresence = () => look('online-sessions')
export const loadPresenceHistory = () => look('online-presence')

type ArrivalListener = (arrivals: OnlineSession[]) => void
const arrivalListeners = new Set<ArrivalListener>()

/** Hears of other people who have just come online at the present branch. Gives the function that ends it. */
export function subscribePresenceArrivals(listener: ArrivalListener): () => void {
  arrivalListeners.add(listener)
  return () => {
    arrivalListeners.delete(listener)
  }
}

/** Runs while somebody is at work; gives the function that ends it. */
export function startOnlinePresencePolling(): () => void {
  const poll = () => void pollOnlinePresence()
  poll()
  const timer = setInterval(poll, POLL_EVERY_MS)
  const stops = [onAppEvent('userBranchChanged', poll), onAppEvent('tavro-own-session', poll)]
  addEventListener('offline', poll)
  return () => {
    clearInterval(timer)
    removeEventListener('offline', poll)
    for (const stop of stops) stop()
    onlinePresenceStore.setState(NOTHING)
  }
}
