/*
 * Shows a message for each queued account or password that the server has not taken yet, and a
 * closable fault for each one that failed. The queue is read again whenever it changes, so
 * messages come and go without the parent doing anything.
 */
import { type StaffMember, staffName } from '../../../data/staff/staff'
import { onAppEvent } from '../../../foundation/events'
import { useReading } from '../../../foundation/reading/useReading'
import type { OutboxEntry } from '../../../storage/database/schema'
import { Message } from '../../../ui/form/Message'
import { forgetStaffChanges, listUnsentStaffChanges } from './answers'

/** New accounts and passwords whose form was closed before the server answered. */
export function UnsentAccounts({ members }: { members: readonly StaffMember[] }) {
  const { data = [] } = useReading<OutboxEntry[]>('unsent staff', {
    read: async () => ({ data: await listUnsentStaffChanges() }),
    follow: readAgain => onAppEvent('outboxChange', readAgain),
  })
  // Of the staff changes in the queue, only new users and user changes marked as carrying a
  // password concern signing in; the rest get no message here.
  const accounts = data.filter(
    entry => entry.entity === 'user' && (entry.action === 'create' || entry.data._password_given),
  )

  return accounts.map(({ id, action, status, error, entity_id, created_at, data: fields }) => {
    // A new account may not be among the members yet, so the name falls back to what the queued
    // entry itself holds.
    const member = members.find(one => one.user_id === entity_id)
    const name = member ? staffName(member) : String(fields.full_name ?? fields.username ?? 'a staff member')
    const [subject, remedy] =
      action === 'create'
        ? [`The account of ${name}`, 'add the staff member again']
        : [`The new password of ${name}`, 'enter it again']
    if (status !== 'error') return <Message key={id}>{subject} works once the server has it.</Message>
    // The sentence about the lost password is left out if the entry still has one or the error
    // already says so. Closing the message drops all staff changes queued at the same moment, not
    // just this entry.
    const isExplained = 'password' in fields || error?.includes('not kept')
    return (
      <Message key={id} isFault onClose={() => forgetStaffChanges(created_at)}>
        {subject} was not saved. {error} {!isExplained && `The password was not kept, so please ${remedy}.`}
      </Message>
    )
  })
}
