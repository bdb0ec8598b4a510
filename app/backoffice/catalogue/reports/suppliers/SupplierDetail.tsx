/*
 * Lists the single deliveries and sales of one supplier under two tabs. One read brings both
 * lists, so changing the tab only changes which of them is drawn. Both lists get the same `forms`
 * from that read, and until there is data each is given an empty array.
 */
import { useState } from 'react'
import { formatQuantity } from '../../../../../common/money'
import { formatApiDateTime } from '../../../../../common/time/dateDisplay'
import { readSupplierLines } from '../../../../data/reports/readSupplierTrade'
import { useLive } from '../../../../storage/live/useLive'
import { Tabs } from '../../../../ui/controls/Tabs'
import { List, ListRow } from '../../../../ui/lists/List'
import { rupees } from './ReportFigures'

const TABS = [
  { id: 'purchases', label: 'Purchases added' },
  { id: 'sales', label: 'Completed sales' },
] as const

/**
 * Empty parts are left out together with their separator, so a delivery without a bill does not
 * end in a stray dot.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')
/**
 * The key is the place in the list, not something taken from the line. A newer line at the top
 * moves the keys of those below it by one, so rows should hold no state of their own.
 */
const byPlace = (_: unknown, index: number) => index

/** The newest deliveries and bills behind the sums of one supplier. */
export function SupplierDetail({ supplierKey }: { supplierKey: string }) {
  // A negative quantity among the sold lines is a return: −2 is shown as "2 returned", with the
  // sign dropped.
  const { data, forms } = useLive([], () => readSupplierLines(supplierKey), supplierKey)
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('purchases')
  return (
    <Tabs label="Supplier report" tabs={TABS} value={tab} onChange={setTab}>
      {tab === 'purchases' ? (
        <List
          {...forms}
          items={data?.added ?? []}
          getKey={byPlace}
          empty={{ title: 'No stock-in receipts for this supplier yet.' }}
          renderItem={line => (
            <ListRow
              title={line.productName}
              note={joined(formatApiDateTime(line.date), `+${formatQuantity(line.quantity)}`, line.bill)}
              end={line.isFree ? 'Free issue' : rupees(line.cost)}
            />
          )}
        />
      ) : (
        <List
          {...forms}
          items={data?.sold ?? []}
          getKey={byPlace}
          empty={{ title: 'No completed sales for this supplier yet.' }}
          renderItem={line => (
            <ListRow
              title={line.saleNumber}
              note={joined(
                formatApiDateTime(line.date),
                `${formatQuantity(Math.abs(line.quantity))} ${line.quantity < 0 ? 'returned' : 'sold'}`,
              )}
              end={rupees(line.value)}
              endNote={`profit ${rupees(line.profit)}`}
            />
          )}
        />
      )}
    </Tabs>
  )
}
