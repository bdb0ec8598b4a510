import { useEffect, useState } from 'react'
import { isCustomerIncome } from '../../../common/ledger/customerIncome'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { useBanks } from '../../data/banks/bankChoices'
import type { ChequeScanIntent } from '../../data/banks/scanCheques'
import { listLocalAccounts } from '../../data/ledger/accounts'
import type { LedgerTransaction } from '../../data/ledger/transactions'
import { listRecords } from '../../data/records/listRecords'
import { getOfficeDrawer } from '../../data/registers/currentSession'
import { lsColon } from '../../foundation/slot'
import { takeForWindow } from '../../foundation/takeForWindow'
import { useLive } from '../../storage/live/useLive'
import { EntryDialog } from './transaction/EntryDialog'
import type { Customer, Supplier } from './transaction/entry/entry'

interface TransactionDialogProps {
  /** A payment to this supplier. */
  lockedSupplier?: Supplier
  /** A payment from this customer. */
  lockedCustomer?: Customer
  /** Who pays at the till, into its drawer. */
  isAtTill?: boolean
  /** Any stored transaction, to be changed. */
  editingTransaction?: LedgerTransaction
  /** Counts when it is above 0. */
  initialAmount?: number | null
  /** Photos of the locked customer's cheques, which are then read. */
  initialChequeScan?: ChequeScanIntent
  /** Called when the dialog is left, and after it has saved. */
  onClose: () => void
}

async function readSurroundings(openedIn: Promise<UserContext>) {
  const [shop, accounts, suppliers, profiles, drawer] = await Promise.all([
    openedIn,
    listLocalAccounts().catch(() => []),
    listRecords('suppliers').catch(() => []),
    listRecords('bank_account_profiles').catch(() => []),
    getOfficeDrawer().catch(() => ({ register: null })),
  ])
  // Old records may have no name.
  suppliers.sort((a, b) => (a.supplier_name ?? '').localeCompare(b.supplier_name ?? ''))
  return { shop, accounts, suppliers, profiles, ...drawer }
}

/** Two windows that went on with one draft would both book it. The others begin with nothing. Null until it is known. */
function useDraftOfDevice(): boolean | null {
  const [isTaken, setTaken] = useState(navigator.locks ? null : true)
  useEffect(() => {
    if (!navigator.locks) return
    const taking = takeForWindow(lsColon('transactionDraft'))
    void taking.then(release => setTaken(release !== null))
    return () => void taking.then(release => release?.())
  }, [])
  return isTaken
}

/** Enters or edits a transaction. It is open for as long as it is drawn, and works on what it was opened with. */
export function TransactionDialog({ onClose, ...given }: TransactionDialogProps) {
  const [{ lockedSupplier, isAtTill, editingTransaction: edited, initialAmount, ...opened }] = useState(given)
  // Nothing of it may be booked in a branch to which another window has gone since.
  const [openedIn] = useState(getCurrentUserContext)
  const hasDraft = useDraftOfDevice()
  const { data } = useLive(['accounts', 'suppliers', 'bank_account_profiles', 'cash_registers'], () =>
    readSurroundings(openedIn),
  )
  const banks = useBanks()
  if (!data || hasDraft === null) return null
  const lockedCustomer = edited ? customerOf(edited) : opened.lockedCustomer
  return (
    <EntryDialog
      around={{ ...data, hasDraft, banks, lockedSupplier, lockedCustomer, isAtTill, edited }}
      initialAmount={initialAmount}
      scanIntent={lockedCustomer && !edited ? opened.initialChequeScan : undefined}
      onClose={onClose}
    />
  )
}

function customerOf(transaction: LedgerTransaction): Customer | undefined {
  const { customer_id, customer_local_id, customer_name } = transaction
  return isCustomerIncome(transaction)
    ? { id: customer_id, local_id: customer_local_id, customer_name }
    : undefined
}
