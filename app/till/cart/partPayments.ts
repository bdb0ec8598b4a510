import type { SalePayment } from '../../../common/sale/records'
import { givePartPaymentsBack, SOON_MS, tellDrawers } from '../../data/registers/endPartPayments'
import { takenIn } from '../../data/registers/partPayments'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { changeBill, type Till } from '../screen/tillStore'

/** What is paid of the bill now. The new part lies in the drawer of this till. */
export function takeParts(till: Till, payments: readonly SalePayment[]): void {
  const { register, bill } = till.getState()
  const partialPayments = takenIn(register.session, payments, bill.editingSale)
  changeBill(till, latest => ({ ...latest, partialPayments }))
  setTimeout(tellStanding, SOON_MS, till)
}

/** Whoever closes the drawer at another till must know what lies there for a bill that is still not finished. */
function tellStanding(till: Till): void {
  tellDrawers(till.getState().bill.partialPayments).catch(error =>
    logCaughtError('A drawer lacks a part payment until its bill is finished', error),
  )
}

/** Out of the drawer of this till, whichever has taken them. */
export function givePartsBack(till: Till, payments: readonly SalePayment[]): void {
  givePartPaymentsBack(payments, till.getState().register.session).catch(error =>
    logCaughtError('Failed to book what was given back', error, { level: 'error' }),
  )
}
