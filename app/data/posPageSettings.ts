import { Refusal } from '../../common/refusal'
import {
  isPosPageSettingKey,
  normalizePosPageSettings,
  normalizeSaleReceiptMethod,
  type PosPageSettingKey,
  type PosPageSettings,
  posPageToApiBody,
  type SaleReceiptMethod,
} from '../../common/sale/posPageSettings'
import { authService } from '../auth/authService'
import { callServer } from '../foundation/api'
import { onAppEvent } from '../foundation/events'
import { readStoredSettings, setBranchSettings, setGeneralSettings } from '../foundation/generalSettings'
import { readJsonSetting, readRecordSetting, readSetting } from '../foundation/settingsStore'
import { lsColon } from '../foundation/slot'
import { followStored } from '../storage/live/followStored'
import { belongsToScope, isSameScope, type PosScope, posScopeKey } from './tillScope'

// How the till works in a branch. The server keeps it, and the device a copy among its general settings, from which
// everybody reads: a till without a network works as it did before.

const PATH = '/api/v1/general-settings/pos-page'
/** A register waits for the answer. The copy on the device is good enough then. */
const LONGEST_WAIT_MS = 3_000

interface Answer {
  pos_page?: unknown
  business_id?: number
  branch_id?: number
}

/** Counts the changes: an answer that was asked for before one of them is out of date. */
let changes = 0

const receiptKey = (user: PosScope | null) => lsColon(`receipt-method:${posScopeKey(user)}`)
const unsentKey = (user: PosScope | null) => lsColon(`pos-page-unsent:${posScopeKey(user)}`)

/** What happens with the receipt after a sale of this person. */
export function getSaleReceiptMethod(user: PosScope | null): SaleReceiptMethod {
  return normalizeSaleReceiptMethod(posScopeKey(user) && readSetting(receiptKey(user)))
}

/** Whose settings lie among the general ones, and what this device knew last of its other branches. */
const BRANCHES = lsColon('pos-page-branches')

const branchOf = (user: PosScope | null) => `${user?.business_id}:${user?.branch_id}`

/** Somebody works in another window, by the settings of its branch: this person's own lie beside them. */
const isAnothers = (held: unknown, user: PosScope | null) =>
  posScopeKey(user) !== null && typeof held === 'string' && held !== branchOf(user)

export function localPosPageSettings(user: PosScope | null): PosPageSettings {
  const { held, ...copies } = readRecordSetting(BRANCHES)
  const own = isAnothers(held, user) ? copies[branchOf(user)] : readStoredSettings()
  return { ...normalizePosPageSettings(own), saleReceiptMethod: getSaleReceiptMethod(user) }
}

setBranchSettings(() => {
  const { user } = authService
  return isAnothers(readRecordSetting(BRANCHES).held, user) ? localPosPageSettings(user) : {}
})

function keepBranches(branches: Record<string, unknown>): void {
  try {
    localStorage.setItem(BRANCHES, JSON.stringify(branches))
  } catch {
    // The server tells them again.
  }
}

/**
 * Puts the copy of this person's branch among the general settings. Otherwise a till that has just changed to another
 * branch, perhaps without a network, would open a register there because the former branch counts none.
 */
function changeBranch(user: PosScope | null): void {
  if (!posScopeKey(user)) return
  const branch = branchOf(user)
  const { held, ...copies } = readRecordSetting(BRANCHES)
  if (held === branch) return
  const own = copies[branch]
  // Without a former branch, those that lie there are its own.
  if (typeof held === 'string') {
    copies[held] = normalizePosPageSettings(readStoredSettings())
    setGeneralSettings({ ...normalizePosPageSettings(own), saleReceiptMethod: getSaleReceiptMethod(user) })
  }
  keepBranches({ ...copies, held: branch })
}

const takeOwnBranch = () => changeBranch(authService.user)
onAppEvent('scopeChanged', takeOwnBranch)
// All windows of the device read the same settings, and another one may have gone on to a branch that works otherwise.
window.addEventListener('focus', takeOwnBranch)
document.addEventListener('visibilitychange', () => document.hidden || takeOwnBranch())

function store(settings: PosPageSettings, user: PosScope | null): PosPageSettings {
  try {
    if (posScopeKey(user)) localStorage.setItem(receiptKey(user), settings.saleReceiptMethod)
  } catch {
    // The general settings keep it until somebody else signs in.
  }
  const { held, ...copies } = readRecordSetting(BRANCHES)
  if (isAnothers(held, user)) keepBranches({ ...copies, [branchOf(user)]: settings, held })
  else setGeneralSettings(settings)
  return settings
}

/** Stores what the server says, unless somebody else or another branch is at the device by now. */
async function takeAnswer(answer: Answer, user: PosScope | null): Promise<PosPageSettings> {
  const now = await authService.getUser()
  if (!isSameScope(now, user) || !belongsToScope(answer, user)) return localPosPageSettings(now)
  return store(normalizePosPageSettings(answer.pos_page), user)
}

/** The settings of the branch as the server has them. Never fails: the device has its copy. */
export async function fetchPosPageSettings(): Promise<PosPageSettings> {
  const user = await authService.getUser()
  const before = changes
  if (!posScopeKey(user) || !(await hasToken())) return localPosPageSettings(user)
  // What waits for one branch is never sent to another.
  if (!isSameScope(await authService.getUser(), user)) return localPosPageSettings(user)
  const unsent = readUnsent(user)
  const call = (change = {}) => callServer<Answer>(PATH, { ...change, timeoutInMs: LONGEST_WAIT_MS })
  let answer = await call(
    unsent.length > 0 ? { method: 'PUT', body: posPageToApiBody(localPosPageSettings(user), unsent) } : {},
  )
  // Whoever had no right to the change would keep the settings of the branch off this device for good.
  if (unsent.length > 0 && answer.status === 403) answer = await call()
  if (!answer.ok || before !== changes) return localPosPageSettings(user)
  if (unsent.length > 0) localStorage.removeItem(unsentKey(user))
  return takeAnswer(answer.data, user)
}

const hasToken = () => authService.getToken().then(Boolean, () => false)

/** What was changed while nobody could tell the server. */
function readUnsent(user: PosScope | null): PosPageSettingKey[] {
  const stored = posScopeKey(user) && readJsonSetting(unsentKey(user))
  return Array.isArray(stored) ? stored.filter(isPosPageSettingKey) : []
}

/** Changes some settings, here at once and then for the branch. Throws a `Refusal` when the server takes them not. */
export async function updatePosPageSettings(change: Partial<PosPageSettings>): Promise<PosPageSettings> {
  const user = await authService.getUser()
  const previous = localPosPageSettings(user)
  const next = store(normalizePosPageSettings({ ...previous, ...change }), user)
  const keys = Object.keys(change).filter(isPosPageSettingKey)
  changes++
  if (!(await hasToken())) {
    localStorage.setItem(unsentKey(user), JSON.stringify([...new Set([...readUnsent(user), ...keys])]))
    return next
  }
  if (!isSameScope(await authService.getUser(), user)) {
    throw new Refusal('The selected branch changed. Open its settings again.')
  }
  const answer = await callServer<Answer>(PATH, {
    method: 'PUT',
    body: posPageToApiBody(next, keys),
    fallback: 'Failed to save POS page settings',
  })
  changes++
  if (answer.ok) return takeAnswer(answer.data, user)
  // Only what was refused goes back: another change may have been taken meanwhile.
  const refused = Object.fromEntries(keys.map(key => [key, previous[key]]))
  if (isSameScope(await authService.getUser(), user))
    store({ ...localPosPageSettings(user), ...refused }, user)
  throw new Refusal(answer.message)
}

/** Keeps the copy of this device like that of the branch, until the returned function is called. */
export function followPosPageSettings(): () => void {
  changeBranch(authService.user)
  void fetchPosPageSettings()
  return followStored(['general_settings'], fetchPosPageSettings)
}
