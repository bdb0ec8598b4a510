/*
 * Shows the trade and stock of each supplier in a dialog, with a second dialog for the supplier
 * that was tapped. Two sources arrive independently: stock summed from the products, and trades
 * read from bills and deliveries. Both are joined by supplier key into `rows`, from which the
 * sums, the list and the open supplier are taken. Until the trades are there the stock is shown
 * already, and `known` puts a sign in place of the missing figures.
 */
import { useEffect, useMemo, useState } from 'react'
import { formatQuantity, sumOf } from '../../../../../common/money'
import { plainText } from '../../../../../common/text/cleanText'
import { endSupplierTrade, readSupplierTrade } from '../../../../data/reports/readSupplierTrade'
import { NO_SUPPLIER, type StockCheckRequest } from '../../../../data/suppliers/supplierKey'
import { useLive } from '../../../../storage/live/useLive'
import { useRecordsComing } from '../../../../storage/live/useRecordsComing'
import { EarlierRecordsNotice } from '../../../../sync/status/EarlierRecordsNotice'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { Icon } from '../../../../ui/controls/Icon'
import { arrowLeft, download, forward } from '../../../../ui/controls/icons'
import { Message } from '../../../../ui/form/Message'
import { SearchField } from '../../../../ui/form/SearchField'
import { Dialog } from '../../../../ui/layers/Dialog'
import { List } from '../../../../ui/lists/List'
import { useCatalogue } from '../../catalogueState'
import { summaryFilterLabel } from '../../model/filterChips'
import { productSums } from '../../model/useProductSums'
import { applyFilters, useScreen } from '../../screenState'
import { FigureGroup, marginPercentText, rupees, StockNowPanel } from './ReportFigures'
import { SupplierDetail } from './SupplierDetail'
import { buildSupplierReportRows, type SupplierReportRow, sumStockInSteps } from './supplierFigures'

interface SupplierReportsDialogProps {
  onDownloadStockPdf: (request: StockCheckRequest) => void
  onClose: () => void
}

/**
 * Made once, outside the component: productSums returns a hook, and making it anew in each render
 * would give React a different hook every time.
 */
const useSupplierStock = productSums(sumStockInSteps)

/** For each supplier what is in stock, what he delivered, and what his goods have earned. */
export function SupplierReportsDialog({ onDownloadStockPdf, onClose }: SupplierReportsDialogProps) {
  // Once for each opening, and when a new device has them all: all sales would else be read again after every bill.
  const areComing = useRecordsComing(true, 'bills') === true
  // The flag changes once the bills that were still on their way have arrived.
  const { data: trades, error } = useLive([], readSupplierTrade, areComing)
  // The effect does nothing on opening; it returns endSupplierTrade as its clean-up, which runs
  // when the dialog goes away.
  useEffect(() => endSupplierTrade, [])
  const names = useCatalogue(state => state.names.supplierById)
  const filterLabel = useScreen(state => summaryFilterLabel(state.filters))
  const suppliers = useSupplierStock()
  // An empty map stands in for the source that is still missing, so the rows can be built from the
  // other one.
  const rows = useMemo(
    () => buildSupplierReportRows(suppliers ?? new Map(), trades ?? new Map(), names),
    [suppliers, trades, names],
  )
  // Narrows the list alone; the sums above it and the number in the title go on covering every
  // supplier.
  const [typed, setTyped] = useState('')
  // The key is kept and not the row, so an open supplier shows new figures whenever the rows are
  // built again. If his row disappears, `open` is undefined and the inner dialog goes with it.
  const [openKey, setOpenKey] = useState<string | null>(null)
  const open = rows.find(row => row.key === openKey)
  /** Never a 0 for what is not known. */
  const known = (figure: string) => (trades ? figure : error ? '—' : '…')

  // The main dialog asks for a report without a supplier key, the inner one for that of the open
  // supplier; the label is what tells the reader of the PDF what was selected.
  function pdfButton(request: StockCheckRequest) {
    const name = 'Download PDF report'
    return (
      <Button variant="quiet" title={name} aria-label={name} onClick={() => onDownloadStockPdf(request)}>
        <Icon of={download} />
        PDF
      </Button>
    )
  }

  // Closes the whole dialog and not just the inner one, since the filtered products are behind it.
  function showProducts({ key }: SupplierReportRow) {
    applyFilters({ selectedSuppliers: [key] })
    onClose()
  }

  return (
    <Dialog
      size="lg"
      historyMark="sism-ovl-"
      focusesClose
      title={<>Supplier reports {suppliers && <Chip>{rows.length}</Chip>}</>}
      footer={pdfButton({ filterLabel: filterLabel ?? 'All products' })}
      onClose={onClose}
    >
      {filterLabel && <p className="-mt-2.5 text-sm text-muted">Showing for {filterLabel}</p>}
      <Message isFault>{error}</Message>
      <Sums rows={rows} known={known} isLoading={!trades && !error} lacksStock={!suppliers} />
      <SearchField
        label="Search suppliers"
        placeholder="Search suppliers..."
        value={typed}
        onChange={setTyped}
      />
      <List
        // Without the products they would have neither names nor stock.
        items={suppliers ? rows.filter(row => plainText(row.name).includes(plainText(typed))) : []}
        getKey={row => row.key}
        status={suppliers ? 'ready' : 'loading'}
        empty={{ title: 'No suppliers found' }}
        renderItem={row => <SupplierRow {...{ row, known }} onOpen={() => setOpenKey(row.key)} />}
      />
      {open && (
        <Dialog
          size="lg"
          historyMark="sism-ovl-"
          focusesClose
          title={open.name}
          onClose={() => setOpenKey(null)}
          footer={
            <>
              <Button variant="ghost" className="mr-auto" aria-label="Back" onClick={() => setOpenKey(null)}>
                <Icon of={arrowLeft} />
              </Button>
              {pdfButton({ filterLabel: open.name, supplierKey: open.key })}
              {open.key !== NO_SUPPLIER && (
                <Button onClick={() => showProducts(open)}>Show these products</Button>
              )}
            </>
          }
        >
          <Sums rows={[open]} known={known} isOfOne />
          <SupplierDetail supplierKey={open.key} />
        </Dialog>
      )}
    </Dialog>
  )
}

/**
 * Takes a finished text and gives it back, or "…" while the trades are being read, or "—" if that
 * failed. Trades that are already there go on being shown even if an error follows.
 */
type Known = (figure: string) => string

/**
 * `isOfOne` is for a single supplier, and adds the number of receipts and bills to the hints.
 */
interface SumsProps {
  rows: readonly SupplierReportRow[]
  known: Known
  isOfOne?: boolean
  isLoading?: boolean
  /** The products are not read yet. */
  lacksStock?: boolean
}

/**
 * Serves the whole list and a single supplier alike; the latter is passed as a list of one row.
 */
function Sums({ rows, known, isOfOne, isLoading, lacksStock }: SumsProps) {
  const sum = (of: (row: SupplierReportRow) => number) => sumOf(rows, of)
  // The margin is worked out from these two sums. An average of the margins of the suppliers would
  // give a small one as much weight as a large one.
  const [value, profit] = [sum(row => row.sold.value), sum(row => row.sold.profit)]
  const added = formatQuantity(sum(row => row.added.quantity))
  const sold = formatQuantity(sum(row => row.sold.quantity))
  // Everything that depends on the trades goes through `known`, hints included; the fixed words
  // "Completed sales" do not need it.
  const figures = [
    {
      label: 'Added',
      value: known(rupees(sum(row => row.added.cost))),
      hint: known(isOfOne ? `${added} · ${sum(row => row.added.count)} receipts` : `${added} qty in`),
    },
    {
      label: 'Sold',
      value: known(rupees(value)),
      hint: isOfOne ? known(`${sold} · ${sum(row => row.sold.count)} bills`) : 'Completed sales',
    },
    {
      label: 'Profit',
      value: known(rupees(profit)),
      hint: known(marginPercentText(profit, value)),
      isLoss: profit < 0,
    },
  ]
  // Comes from the products and not from the trades, so it does not go through `known`. While the
  // products are missing the panel is left out, as it would show zeros.
  const stock = {
    quantity: sum(row => row.stock.quantity),
    cost: sum(row => row.stock.cost),
    sale: sum(row => row.stock.sale),
  }
  return (
    <div className="grid gap-2">
      <EarlierRecordsNotice of="bills" />
      <FigureGroup
        figures={figures}
        note={`Completed sales only in Sold / Profit above${isLoading ? ' · loading…' : ''}`}
      />
      {!lacksStock && <StockNowPanel stock={stock} />}
    </div>
  )
}

/**
 * The whole row is one button, so its content is built of spans: blocks such as div are not
 * allowed inside a button.
 */
function SupplierRow({ row, known, onOpen }: { row: SupplierReportRow; known: Known; onOpen: () => void }) {
  // The stock is shown as it is, while the figures from these two wait for the trades.
  const { added, sold } = row
  return (
    <button
      type="button"
      // Rows out of sight are laid out when they come near: all at once would hold up a cheap device.
      className="ui-row [contain-intrinsic-size:auto_8rem] [content-visibility:auto]"
      onClick={onOpen}
    >
      <span className="grid min-w-0 flex-1 gap-2 py-1">
        <span className="flex min-w-0 items-center gap-2">
          <span className="ui-row__title min-w-0 flex-1">{row.name}</span>
          <span className="text-xs text-muted max-sm:sr-only">Tap for full report</span>
          <Icon of={forward} size={16} className="text-muted" />
        </span>
        <span className="grid gap-x-6 gap-y-2 sm:grid-cols-[4fr_3fr]">
          <StockNowPanel stock={row.stock} isCompact />
          <FigureGroup
            title="Added · completed sales"
            isCompact
            figures={[
              { label: 'Added', value: known(rupees(added.cost)) },
              { label: 'Sold', value: known(rupees(sold.value)) },
              { label: 'Profit', value: known(rupees(sold.profit)), isLoss: sold.profit < 0 },
            ]}
          />
        </span>
      </span>
    </button>
  )
}
