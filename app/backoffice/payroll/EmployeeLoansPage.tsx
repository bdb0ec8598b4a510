/*
 * Lists employee loans with a search and a status filter, and opens one of them in a dialog. The
 * loans come from a live read of `employee_loans`; those that pass both filters feed the summary
 * figures as well as the rows. A pressed row stores only the loan's key, and the record is looked
 * up again at each render, so the dialog shows the data as it is now. A new loan hands its key to
 * the same state, and its dialog waits until the one for creating has closed.
 */
import { useState } from 'react'
import { formatLoanAmount } from '../../../common/payroll/display'
import { isPaid, summarizeLoans } from '../../../common/payroll/loans'
import { plainText } from '../../../common/text/cleanText'
import { useEmployees } from '../../data/employees/useEmployees'
import { getLocalLoans, type Loan } from '../../data/payroll/loans'
import { employeeOf, nameOn } from '../../data/payroll/ofEmployee'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { ChipGroup } from '../../ui/controls/Chip'
import { bank } from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'
import { List, ListRow } from '../../ui/lists/List'
import { Figures } from '../../ui/page/Figures'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { EmployeeAvatar } from '../staff/EmployeeAvatar'
import { LoanDialog } from './loans/LoanDialog'
import { NewLoanDialog } from './loans/NewLoanDialog'
import { Status } from './Status'

/**
 * Each value is the label in lower case, as it is compared with `loan.status`: "Paid" gives
 * "paid". "all" is no status of a loan and is let through by the filter itself.
 */
const STATUSES = ['Active', 'Paid', 'All', 'Cancelled'].map(label => ({ label, value: label.toLowerCase() }))

export function EmployeeLoansPage() {
  const { data, forms } = useLive(['employee_loans'], getLocalLoans)
  const { data: employees = [] } = useEmployees()
  const [status, setStatus] = useState('active')
  const [search, setSearch] = useState('')
  const [isAdding, setAdding] = useState(false)
  // The key of the loan whose dialog is open; the empty string stands for none. A key that no
  // longer finds a loan shows no dialog either.
  const [openKey, setOpenKey] = useState('')
  // Out of all loans: the last payment takes it off the list of active ones, but not from under the hand.
  const open = data?.find(loan => keyOf(loan) === openKey)
  // A loan has to pass both tests. With "all" chosen the first list holds the choice for every
  // loan; with "paid" it does so only for a loan whose own status is "paid". The search looks in
  // the name, the employee id and the notes, and both sides go through `plainText`, so they are
  // compared in the same form. One matching text is enough.
  const found = (data ?? []).filter(
    loan =>
      ['all', loan.status].includes(status) &&
      [nameOn(loan, employees), loan.employee_id, loan.notes].some(text =>
        plainText(text).includes(plainText(search)),
      ),
  )
  // Sums what the filters left, not all loans: under the "Paid" chip the figures cover paid loans
  // alone. It stays undefined until the data is there, so the figures have no value meanwhile
  // instead of a misleading zero.
  const summary = data && summarizeLoans(found)
  const add = () => setAdding(true)

  function renderLoan(loan: Loan) {
    const name = nameOn(loan, employees)
    // The part of the loan that is paid, from 0 to 1, for the width of the bar: 1,000 of 4,000
    // gives 0.25, so 25%. A total of 0 gives 0 rather than a division by zero, and the upper limit
    // keeps the bar within its track if more was paid than the total.
    const share = loan.total_amount > 0 ? Math.min(1, loan.paid_amount / loan.total_amount) : 0
    return (
      <ListRow
        start={<EmployeeAvatar employee={employeeOf(loan, employees) ?? { name }} />}
        title={name}
        note={
          <>
            <span className="mt-1 flex items-center gap-2">
              <Status of={loan.status} /> {loan.repayments.filter(isPaid).length}/{loan.repayments.length}{' '}
              paid
            </span>
            <span className="mt-1.5 block h-1 max-w-72 overflow-clip rounded-full bg-line">
              <span className="block h-full bg-accent" style={{ width: `${share * 100}%` }} />
            </span>
          </>
        }
        end={formatLoanAmount(loan.outstanding_amount)}
        endNote={`${formatLoanAmount(loan.total_amount)} total`}
        onClick={() => setOpenKey(keyOf(loan))}
      />
    )
  }

  return (
    <div className="grid grid-cols-1 gap-space">
      <PageHeaderActions>
        <ManagementActionsMenu isTerse items={[{ label: 'New Loan', onSelect: add }]} />
      </PageHeaderActions>
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search loans"
          placeholder="Search…"
          className="w-full sm:w-72"
          value={search}
          onChange={setSearch}
        />
        <ChipGroup label="Status" options={STATUSES} value={status} onChange={setStatus} />
      </div>
      <Figures
        label="Summary"
        figures={[
          { label: 'Active', value: summary?.activeCount.toLocaleString() },
          {
            label: 'Balance due',
            value: summary && formatLoanAmount(summary.outstandingTotal),
            isMain: true,
          },
          { label: 'Paid', value: summary && formatLoanAmount(summary.paidTotal) },
        ]}
      />
      <div className="overflow-clip rounded-card bg-surface">
        <List
          {...forms}
          items={found}
          getKey={keyOf}
          renderItem={renderLoan}
          loadingText="Loading loans…"
          faultTitle="Failed to load loans"
          empty={{
            icon: bank,
            title: 'No loans',
            text: 'Create a loan to generate repayment installments.',
            action: (
              <Button variant="quiet" onClick={add}>
                + New Loan
              </Button>
            ),
          }}
        />
      </div>
      {isAdding && (
        <NewLoanDialog employees={employees} onCreated={setOpenKey} onClose={() => setAdding(false)} />
      )}
      {open && !isAdding && (
        <LoanDialog loan={open} name={nameOn(open, employees)} onClose={() => setOpenKey('')} />
      )}
    </div>
  )
}
