/*
 * Gathers the cash movements of a register into one list and draws it. movementsOf tags each entry
 * with its direction, and Movements turns that tag into sign, colour or strike-through. The caller
 * may shorten the list in between.
 */
import { formatRupees, readCents } from '../../../../common/money'
import { methodName } from '../../../../common/receipt/payments'
import { countedEntries, readCashEntries } from '../../../../common/register/registerCash'
import { formatRegisterTime } from '../../../../common/register/registerReport'
import { getApiDateTimeMs } from '../../../../common/time/time'
import type { RegisterSession } from '../../../data/registers/session'
import { ListRow } from '../../../ui/lists/List'
import { ListCard } from '../../../ui/lists/ListCard'

/** Money that was put in or taken out, or paid for an online order, and what was deleted, newest first. */
export function movementsOf(register: RegisterSession) {
  // The tag isIn has three values: true for money in, false for money out, null for a deleted
  // entry. Other takings carry their direction in the sign of the amount, so -300 counts as out
  // and is drawn as a minus before 300.
  return [
    ...countedEntries(register, 'cash_ins').map(entry => ({ entry, isIn: true })),
    ...countedEntries(register, 'cash_outs').map(entry => ({ entry, isIn: false })),
    ...countedEntries(register, 'other_takings').map(entry => ({ entry, isIn: readCents(entry.amount) > 0 })),
    ...readCashEntries(register.deleted_entries).map(entry => ({ entry, isIn: null })),
  ].sort((a, b) => getApiDateTimeMs(b.entry.created_at) - getApiDateTimeMs(a.entry.created_at))
}

export function Movements({
  title,
  movements,
}: {
  title: string
  /**
   * Expected in the order movementsOf gives, since nothing is sorted here. Test isIn against null
   * before using it as a yes or no: null is falsy, and a deleted entry would pass for money out.
   */
  movements: ReturnType<typeof movementsOf>
}) {
  return (
    <ListCard title={title} count={movements.length}>
      {movements.map(({ entry, isIn }, position) => (
        <ListRow
          key={entry.local_id ?? position}
          title={entry.reason || (isIn ? 'Cash in' : 'Cash out')}
          note={[formatRegisterTime(entry.created_at), entry.notes].filter(Boolean).join(' · ')}
          end={
            isIn === null ? (
              <s className="text-muted">{formatRupees(entry.amount)}</s>
            ) : (
              <span className={isIn ? 'text-good' : 'text-bad'}>
                {isIn ? '+' : '−'}
                {formatRupees(Math.abs(Number(entry.amount)))}
              </span>
            )
          }
          endNote={methodName(entry.method) !== 'Cash' && methodName(entry.method)}
        />
      ))}
    </ListCard>
  )
}
