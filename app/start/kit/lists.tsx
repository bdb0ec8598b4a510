/*
 * Shows the same few customers as a table and as a list, with the summary figures above the list.
 * The rows, the empty notice and the number format are shared by both. In the list sample a chosen
 * form is translated into the items and status that the list takes, and the actions inside the
 * list change that form too, so each notice can be reached by hand.
 */
import { useState } from 'react'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { ChipGroup } from '../../ui/controls/Chip'
import { users } from '../../ui/controls/icons'
import { State, type Tone } from '../../ui/controls/State'
import { List, ListRow } from '../../ui/lists/List'
import { ListCard } from '../../ui/lists/ListCard'
import type { ListStatus } from '../../ui/lists/ListNotice'
import { Table } from '../../ui/lists/Table'
import { Figures } from '../../ui/page/Figures'

interface Customer {
  name: string
  code: string
  /**
   * Null means that no limit is set and shows as a dash; zero would be a real limit and shows as
   * 0.00.
   */
  limit: number | null
  /**
   * Positive when the customer owes, negative when money was paid in advance, as the row with -450
   * shows.
   */
  balance: number
  state: string
  tone?: Tone
}

/**
 * The rows are chosen to strain the layout: a very long name, two other scripts, a missing limit,
 * and a zero and a negative balance. The code serves as the row key in table and list, so it must
 * differ in each row, even where it is only a waiting text.
 */
const CUSTOMERS: Customer[] = [
  { name: 'Nimali Perera', code: 'CUST-0412', limit: 10000, balance: 1200, state: 'Owes' },
  {
    name: 'Kandy Central Hardware and Building Materials (Pvt) Ltd',
    code: 'CUST-0007',
    limit: 250000,
    balance: 262480.5,
    state: 'Over limit',
    tone: 'bad',
  },
  { name: 'සුනිල් ජයවර්ධන', code: 'CUST-1190', limit: 5000, balance: 0, state: 'Settled', tone: 'good' },
  { name: 'அருண் செல்வம்', code: 'waiting to sync', limit: null, balance: -450, state: 'Advance', tone: 'warn' },
]
const EMPTY = {
  icon: users,
  title: 'No customers yet',
  text: 'Add the first one here, or at the till while selling.',
  action: <Button variant="quiet">Add Customer</Button>,
}

/**
 * Gives at least two decimals: 1200 becomes 1,200.00 and 262480.5 becomes 262,480.50. The test is
 * for null and not for falsiness, so a balance of 0 reads 0.00 instead of a dash.
 */
const figure = (value: number | null) =>
  value === null ? '—' : value.toLocaleString('en-US', { minimumFractionDigits: 2 })

export function TableSample() {
  return (
    <Card className="overflow-hidden p-0">
      <Table
        label="Customers"
        rows={CUSTOMERS}
        getKey={row => row.code}
        onOpen={row => showToast(row.name)}
        empty={EMPTY}
        columns={[
          {
            title: 'Name',
            cell: row => (
              <>
                {row.name}
                <span className="block text-xs font-normal text-muted">{row.code}</span>
              </>
            ),
          },
          { title: 'Credit limit', number: true, wide: true, cell: row => figure(row.limit) },
          { title: 'Balance', number: true, className: 'font-semibold', cell: row => figure(row.balance) },
          { title: '', cell: row => <State tone={row.tone}>{row.state}</State> },
        ]}
      />
    </Card>
  )
}

/**
 * The const assertion keeps the literal names, so a chosen value fits the status state; plain
 * strings would not.
 */
const FORMS = (['rows', 'loading', 'empty', 'error', 'offline'] as const).map(value => ({
  value,
  label: value,
}))

export function ListSamples() {
  // Two names are added to those of the list itself. Both "rows" and "empty" reach the list as
  // "ready" and differ only in the items; the other forms pass through unchanged with no items.
  // Retry leads back to the rows.
  const [status, setStatus] = useState<ListStatus | 'empty' | 'rows'>('rows')
  return (
    <>
      <Figures
        label="Customer summary"
        figures={[
          { label: 'Customers', value: '1,284' },
          { label: 'Owed to you', value: 'Rs. 263,680', isMain: true },
        ]}
      />
      <ChipGroup label="Form of the list" options={FORMS} value={status} onChange={setStatus} />
      <ListCard title="Customers" count={CUSTOMERS.length}>
        <List
          items={status === 'rows' ? CUSTOMERS : []}
          status={status === 'rows' || status === 'empty' ? 'ready' : status}
          empty={EMPTY}
          fault={status === 'error' ? 'The customers on this device could not be read.' : undefined}
          onRetry={() => setStatus('rows')}
          getKey={row => row.code}
          renderItem={row => (
            <ListRow
              title={row.name}
              note={row.code}
              end={figure(row.balance)}
              endNote={row.state}
              onClick={() => setStatus('loading')}
              actions={[{ label: 'Delete', danger: true, onSelect: () => setStatus('empty') }]}
            />
          )}
        />
      </ListCard>
    </>
  )
}
