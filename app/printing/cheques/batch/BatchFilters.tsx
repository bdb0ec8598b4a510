/*
 * Draws up to two panels of chips that narrow the batch, first by supplier and then by bank. It
 * holds no state: a press puts a new choice on the desk, and the BatchView made from it comes back
 * as the prop. A new choice is worked out by chooseBatchBank or selectBank and stored by choose,
 * which may also turn the preview to another layout. Taking a choice back sets NO_CHOICE or
 * NO_BANK directly and leaves the preview as it is.
 */
import type { ReactNode } from 'react'
import { formatChequeAmount } from '../../../../common/cheques/amountInWords'
import { sumOf } from '../../../../common/money'
import { counted } from '../../../../common/text/counted'
import { Chip } from '../../../ui/controls/Chip'
import { useDesk } from '../desk'
import { type BatchView, chooseBatchBank, NO_BANK, NO_CHOICE, selectBank, totalOf } from './batchView'
import { choose } from './changeBatch'

/** Leads to the cheques of one bank, since a printer holds the leaves of one cheque book. */
export function BatchFilters({ batch }: { batch: BatchView }) {
  const { desk } = useDesk()
  const { rows, supplierGroups, suppliers, bankGroups, bank } = batch

  // Several suppliers can be on together, and taking off the last one leaves an empty list, which
  // stands for all suppliers.
  function toggleSupplier(name: string) {
    const next = suppliers.includes(name) ? suppliers.filter(other => other !== name) : [...suppliers, name]
    // Ticks set by hand are replaced here. If bank 2 is chosen for Rice and Soap is added, bank 2
    // stays and the cheques of both suppliers on it are ticked; if the bank is left open, no tick
    // remains.
    choose(desk, chooseBatchBank(rows, bank, next))
  }

  // For the ledger the bank panel appears from the first bank on, because nothing prints there
  // without a tick and choosing a bank sets the ticks. A typed batch prints unticked, so it needs
  // the panel from two banks on.
  return (
    <>
      {supplierGroups.length > 0 && (
        <Panel
          title="Suppliers"
          state={
            suppliers.length ? `${suppliers.length} selected` : counted(supplierGroups.length, 'supplier')
          }
          hint="Tap one or more suppliers. The bank list then shows only those suppliers’ banks. All suppliers shows every bank, and you still choose one bank to print."
        >
          <Chip on={suppliers.length === 0} onClick={() => desk.set(NO_CHOICE)}>
            <Words
              name="All suppliers"
              more={`${sumOf(supplierGroups, group => group.rows.length)} cheques`}
            />
          </Chip>
          {supplierGroups.map(({ key, rows }) => (
            <Chip key={key} on={suppliers.includes(key)} onClick={() => toggleSupplier(key)}>
              <Words
                name={key}
                more={`${rows.length} · ${counted(new Set(rows.map(row => row.bankId)).size, 'bank')} · ${formatChequeAmount(totalOf(rows))}`}
              />
            </Chip>
          ))}
        </Panel>
      )}
      {bankGroups.length > (batch.isFromLedger ? 0 : 1) && (
        <Panel
          title="Banks"
          state={bank === null ? 'Choose 1 bank' : '1 bank selected'}
          hint={
            suppliers.length
              ? 'Banks for the selected supplier. Only one bank can be printed.'
              : 'All suppliers are shown. Select one bank. All banks cannot be printed together.'
          }
        >
          {bankGroups.length > 1 && (
            <p className="w-full rounded-control bg-warn-soft px-3 py-2 text-warn text-xs">
              {`${bankGroups.length} banks found. Print one bank, then print the next bank as a separate job.`}
              {bank === null ? ' Select one bank before printing.' : ' Print will ask you to confirm twice.'}
            </p>
          )}
          {bankGroups.map(({ key, ...group }) => (
            <Chip
              key={key}
              on={key === bank}
              onClick={() =>
                key === bank ? desk.set(NO_BANK) : choose(desk, selectBank(rows, key, suppliers))
              }
            >
              <Words
                name={group.bankName}
                more={`${group.rows.length} · ${formatChequeAmount(totalOf(group.rows))}`}
              />
            </Chip>
          ))}
        </Panel>
      )}
    </>
  )
}

function Panel({
  title,
  state,
  hint,
  children,
}: {
  title: string
  state: string
  hint: string
  children: ReactNode
}) {
  // The fieldset matters to useEditingEnds in BatchCard, which keeps a print amount open on a
  // press inside one. In a plain div, a press on the hint would close it.
  return (
    <fieldset aria-label={title} className="flex min-w-0 flex-col gap-2">
      <div className="flex items-baseline justify-between gap-2">
        <h3 className="font-semibold text-sm">{title}</h3>
        <span className="text-muted text-xs">{state}</span>
      </div>
      <p className="text-muted text-xs">{hint}</p>
      <div className="flex flex-wrap gap-2">{children}</div>
    </fieldset>
  )
}

/**
 * The blank between the two spans stands on their line on purpose: JSX drops white space that
 * contains a line break, and name and figures would run together.
 */
function Words({ name, more }: { name: string; more: string }) {
  return (
    <>
      <span className="truncate font-semibold">{name}</span> <span className="tabular-nums">{more}</span>
    </>
  )
}
