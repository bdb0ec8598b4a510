import {
  cleanPrintSettings,
  fieldsOf,
  mergeServerPrintSettings,
  toServerPrintSettings,
} from '../../../../../common/vouchers/printSettings'
import { authService } from '../../../../auth/authService'
import { callServer, type ServerAnswer } from '../../../../foundation/api'
import { deviceSetting } from '../../../../foundation/deviceSetting'
import { showToast } from '../../../../foundation/events'
import { type DesignChange, layOver, namesOf, withChange } from './changes'

const PATH = '/api/v1/gift-vouchers/print-settings'
/** The steps of a drag or a slider become one write. */
const PAUSE_MS = 350

/** Its id, or "local" while that is not known. */
export type Business = number | 'local'

/** A choice of which the device keeps one for each business. */
export function perBusiness<Value>(key: string, clean: (stored: unknown) => Value) {
  const settings = new Map<Business, ReturnType<typeof deviceSetting<Value>>>()
  return (business: Business) => {
    const setting = settings.get(business) ?? deviceSetting(`${key}:${business}`, clean)
    settings.set(business, setting)
    return setting
  }
}

/** The device's copy. `unsent` names what was changed here and has not reached the server. */
export const localDesign = perBusiness('gv_print_backgrounds', stored => {
  const { unsent } = fieldsOf(stored)
  return { ...cleanPrintSettings(stored), unsent: Array.isArray(unsent) ? unsent.map(String) : [] }
})

const isSignedInTo = async (business: Business) => (await authService.getUser())?.business_id === business

let turn: Promise<unknown> = Promise.resolve()

/**
 * Takes over the server's design, with what was changed here laid on top, and sends the result back. So neither a new
 * device nor an old one erases what others have designed. Gives the last answer, or null after a change of business.
 */
export function syncDesign(business: Business): Promise<ServerAnswer<unknown> | null> {
  const done = turn.then(() => exchange(business))
  turn = done.catch(() => {})
  return done
}

async function exchange(business: Business): Promise<ServerAnswer<unknown> | null> {
  if (!(await isSignedInTo(business))) return null
  const theirs = await callServer(PATH)
  if (!(await isSignedInTo(business))) return null
  if (!theirs.ok) return theirs

  const copy = localDesign(business)
  const own = copy.read()
  const design = layOver(mergeServerPrintSettings(own, theirs.data), own, own.unsent)
  copy.write({ ...design, unsent: own.unsent })
  const known = fieldsOf(fieldsOf(theirs.data).by_amount)
  if (own.unsent.length === 0 && Object.keys(design.byAmount).every(amount => amount in known)) return theirs

  const answer = await callServer(PATH, { method: 'PUT', body: toServerPrintSettings(design) })
  if (!answer.ok) return answer
  const now = copy.read()
  const isChangedAgain = (name: string) =>
    JSON.stringify(layOver(design, now, [name])) !== JSON.stringify(design)
  copy.write({ ...now, unsent: now.unsent.filter(isChangedAgain) })
  return answer
}

let waiting: ReturnType<typeof setTimeout> | undefined

/** On the device at once and on the server shortly after. A `message` is shown when the outcome is known. */
export function savePrintDesign(business: Business, change: DesignChange, message = ''): void {
  const copy = localDesign(business)
  const own = copy.read()
  copy.write({ ...withChange(own, change), unsent: [...new Set([...own.unsent, ...namesOf(change)])] })

  async function send(): Promise<void> {
    const answer = await syncDesign(business)
    if (!message) return
    if (answer?.failure === 'refused') showToast(answer.message || 'Saved on this device', { type: 'error' })
    else showToast(answer?.ok ? message : `${message} on this device`, { type: 'success' })
  }
  clearTimeout(waiting)
  if (message) void send()
  else waiting = setTimeout(send, PAUSE_MS)
}
