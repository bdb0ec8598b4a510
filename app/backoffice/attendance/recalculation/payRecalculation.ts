/*
 * Talks to the server about recalculating attendance pay and brings the resulting timecards back
 * into local storage. Each exported function first passes assertPayRecalculationAllowed, then
 * posts through postAttendanceBulkEdit. Preview returns the totals together with the selection and
 * a scope key, and saving needs all of these back, so it follows a preview. Saving and refreshing
 * both end in applyRecalculatedTimecards, which leaves cards with unsent local edits alone.
 */
import {
  type AttendanceSelection,
  OWNER_ONLY,
  type RecalculationPreview,
  type RecalculationTotals,
} from '../../../../common/payroll/recalculation'
import { Refusal } from '../../../../common/refusal'
import { getCurrentUserRole } from '../../../auth/permissions'
import { getCurrentUserContext, matchesScope, type UserContext } from '../../../auth/scope'
import { callServer, readSessionToken } from '../../../foundation/api'
import { onAppEvent } from '../../../foundation/events'
import { logger } from '../../../foundation/logger/logger'
import { UNSENT } from '../../../storage/database/schema'
import { listOutbox } from '../../../storage/outbox/outbox'
import { applyServerRows } from '../../../sync/apply/applyServerRows'

const TIMECARDS = ['timecard', 'timecards']
/**
 * Employee changes count as well as timecards, because rates are part of what the calculation
 * works from.
 */
const ATTENDANCE_OUTBOX_ENTITIES = ['employee', 'employees', ...TIMECARDS]

/**
 * Carries what was asked and for whom, so that saving repeats the same selection and can detect a
 * changed user, business or branch.
 */
export type Preview = RecalculationPreview & { selection: AttendanceSelection; scope: string }
interface SavedRecords {
  updated_records?: { id: number; local_id: string | null }[]
}

/**
 * User 7 in business 2 and branch 3 gives "7:2:3". A change in any of the three makes an earlier
 * key stop matching.
 */
const userScopeKey = (user: UserContext) => `${user.user_id}:${user.business_id}:${user.branch_id}`
const isInScope = async (scope: string) => userScopeKey(await getCurrentUserContext()) === scope

/**
 * Narrows the unsent entries to the given entities within the user's business and branch. Work
 * waiting for another branch does not hold up this one.
 */
async function listUnsent(entities: string[], { business_id, branch_id }: UserContext) {
  const unsent = await listOutbox(UNSENT, { strict: true })
  return unsent.filter(
    ({ entity, data }) => entities.includes(entity) && matchesScope(data ?? {}, business_id, branch_id),
  )
}

/**
 * Returns the user context that the following request should use. A scope from a preview must
 * still match, while allowPending lets a plain refresh go ahead despite unsent edits.
 */
async function assertPayRecalculationAllowed({
  scope = '',
  allowPending = false,
} = {}): Promise<UserContext> {
  const user = await getCurrentUserContext()
  if ((await getCurrentUserRole()) !== 'owner') throw new Refusal(OWNER_ONLY)
  if (!navigator.onLine) throw new Refusal('Connect to recalculate all saved attendance records')
  // The server would work with older rates or times than the owner sees here.
  if (!allowPending && (await listUnsent(ATTENDANCE_OUTBOX_ENTITIES, user)).length > 0)
    throw new Refusal('Sync pending employee and attendance changes before recalculating pay')
  // Without a given scope the user read at the top is compared with a fresh reading, which catches
  // a switch made during the awaits above.
  if (!user.branch_id || !(await isInScope(scope || userScopeKey(user))))
    throw new Refusal('The selected business or branch changed. Reopen Recalculate pay.')
  return user
}

/**
 * The ids of the checked user are spread last, so they win over any of the same name in body.
 */
async function postAttendanceBulkEdit<Answer>(
  { business_id, branch_id }: UserContext,
  action: 'preview' | 'recalculate' | 'records',
  body: object,
): Promise<Answer> {
  if (!(await readSessionToken())) throw new Refusal('Sign in before recalculating attendance pay')
  const answer = await callServer<Answer>(`/api/v1/employees/attendance/bulk-edit/${action}`, {
    body: { ...body, business_id, branch_id },
    timeoutInMs: 60_000,
    fallback: 'Unable to recalculate attendance pay. Check the selection and try again.',
  })
  if (answer.ok) return answer.data
  // These two kinds of failure carry a message for the user. Any other leaves it open whether the
  // server did the work, so the text below asks for a new preview before another try.
  if (answer.failure === 'refused' || answer.failure === 'session') throw new Refusal(answer.message)
  throw new Refusal('Connection interrupted. Preview again to check the saved totals before retrying.')
}

/** Gives how many of the cards have an edit waiting here, which stands until it is sent. */
async function applyRecalculatedTimecards(answer: SavedRecords, user: UserContext, askedAt: number) {
  const cards = answer.updated_records
  if (!Array.isArray(cards)) throw new Error('The server did not return the saved attendance records')
  if (!(await isInScope(userScopeKey(user)))) throw new Error('Attendance refresh scope changed')
  const waiting = await listUnsent(TIMECARDS, user)
  // Both the server id and the local id go in as text, because a waiting edit may be known by
  // either one.
  const edited = new Set(waiting.flatMap(({ entity_id, local_id }) => [String(entity_id), String(local_id)]))
  const untouched = cards.filter(({ id, local_id }) => !edited.has(String(id)) && !edited.has(local_id ?? ''))
  // The branch can change while rows are being written. The listener flips this flag,
  // applyServerRows can ask for it through isCurrent, and finally removes the listener even on
  // failure.
  let isCurrent = true
  const stopListening = onAppEvent('userBranchChanged', () => {
    isCurrent = false
  })
  await applyServerRows(
    untouched.map(data => ({
      entity: 'timecards',
      entity_id: data.id,
      action: 'update',
      data,
      received_at: askedAt,
    })),
    { road: 'server', isCurrent: () => isCurrent },
  ).finally(stopListening)
  // If the server returns cards 5, 6 and 7 and an edit waits for 6, two cards are applied and the
  // result is 1.
  return cards.length - untouched.length
}

export async function previewPayRecalculation(selection: AttendanceSelection): Promise<Preview> {
  const user = await assertPayRecalculationAllowed()
  const preview = await postAttendanceBulkEdit<RecalculationPreview>(user, 'preview', selection)
  return { ...preview, selection, scope: userScopeKey(user) }
}

/** Once the server has saved, trouble on this device is only a `warning`. */
export async function savePayRecalculation({ selection, scope, preview_token }: Preview) {
  const user = await assertPayRecalculationAllowed({ scope })
  // Taken before the request, so the rows are stamped with the moment they were asked for, not
  // with the later arrival of the answer.
  const askedAt = performance.now()
  const body = { ...selection, preview_token }
  const saved = await postAttendanceBulkEdit<RecalculationTotals & SavedRecords>(user, 'recalculate', body)
  // The second handler turns a failed local refresh into text instead of a rejection. The action
  // is then still logged and the caller is not told that saving failed.
  const warning = await applyRecalculatedTimecards(saved, user, askedAt).then(
    kept => (kept > 0 ? `Pay was saved. Kept ${kept} newer or pending local attendance edits.` : ''),
    () =>
      'Pay was saved. Attendance refresh is pending; reopen Attendance to retry. Offline records were kept.',
  )
  const { record_count, before, after } = saved
  const who = { owner_user_id: user.user_id, business_id: user.business_id, branch_id: user.branch_id }
  logger.logAction('attendance_recalculate', { ...who, ...selection, record_count, before, after })
  return { record_count, warning }
}

/** Takes over what the server has saved of these cards. */
export async function refreshAttendanceFromServer(selection: AttendanceSelection, isCurrent: () => boolean) {
  const user = await assertPayRecalculationAllowed({ allowPending: true })
  const askedAt = performance.now()
  const answer = await postAttendanceBulkEdit<SavedRecords>(user, 'records', selection)
  // The caller may have moved on while the server was answering, in which case the answer is
  // dropped.
  if (isCurrent()) await applyRecalculatedTimecards(answer, user, askedAt)
}
