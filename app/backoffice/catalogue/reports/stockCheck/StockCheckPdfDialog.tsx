/*
 * Shows the choices for a stock check sheet and, on saving, makes a PDF of them and hands it over
 * as a file. Which products go on it, and under what label, is settled from the request, the
 * selection or the list on the screen. A choice goes to the form and to the stored settings in one
 * step. Saving puts the values right once more, turns the products into rows, reads the shop if
 * its header is wanted, and then renders.
 */
import { Refusal } from '../../../../../common/refusal'
import { firstText } from '../../../../../common/text/cleanText'
import { nowIsoUtc } from '../../../../../common/time/time'
import { localBranches, localBusinesses } from '../../../../auth/businessList'
import { getCurrentUserContext } from '../../../../auth/scope'
import type { Product } from '../../../../data/products/product'
import { keyOf } from '../../../../data/records/links'
import { type StockCheckRequest, supplierKeyOf } from '../../../../data/suppliers/supplierKey'
import { saveFile } from '../../../../documents/files'
import { getBusinessReceiptSettings } from '../../../../printing/receipts/template/businessReceiptSettings'
import { Choice } from '../../../../ui/controls/Choice'
import { Select } from '../../../../ui/controls/Select'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { TextArea } from '../../../../ui/form/TextArea'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { catalogueState, useCatalogue } from '../../catalogueState'
import { describeFilters } from '../../model/filterChips'
import { useScreen } from '../../screenState'
import { useProductRights } from '../../useProductRights'
import { buildStockCheckRows } from './rows'
import {
  normalizeStockCheckPdfSettings,
  offeredColumns,
  STOCK_CHECK_SORT_OPTIONS,
  type StockCheckPdfSettings,
  stockCheckSettings,
} from './settings'
import { renderStockCheckPdf, type StockCheck } from './stockCheckPdf'

const ORDERS = [
  { value: 'asc', label: 'Low → high / A–Z' },
  { value: 'desc', label: 'High → low / Z–A' },
] as const
const PAGES = [
  { value: 'portrait', label: 'Portrait (default)' },
  { value: 'landscape', label: 'Landscape' },
] as const

/** The products that go on the sheet, and what they are called together. */
function useScope(request?: StockCheckRequest): { products: readonly Product[]; label: string } {
  // Three sets of products are in play: the whole catalogue, those that the page sums up, and
  // those listed after search and filters. The selection is looked up in the first, the sheet is
  // otherwise made from the last, and the middle one serves to tell whether something was left
  // out.
  const { listed, summed, query, names, products: all } = useCatalogue(state => state)
  const { filters, selected, selectionMode } = useScreen(state => state)
  // A request goes before the selection: whoever comes from a report gets the products of that
  // report, even if some are still ticked on the screen.
  if (!request && selectionMode && selected.size > 0) {
    // Also those that were selected under another search.
    const products = (all ?? []).filter(product => selected.has(keyOf(product)))
    // The number is of the products found, not of the keys selected, so a key whose product is
    // gone from the catalogue is not counted.
    return { products, label: `${products.length} selected products` }
  }
  const key = request?.supplierKey
  const chips = [...(query ? [`Search: ${query}`] : []), ...describeFilters(filters, names)]
  // A request without a supplier key, like no request at all, lets every listed product through.
  const isAsked = (product: Product) => key === undefined || supplierKeyOf(product) === key
  const products = (listed ?? []).filter(isAsked)
  // The reports know nothing of the search. A sheet that leaves out some of what they count must say so.
  const isWhole = products.length === summed?.filter(isAsked).length
  // If a supplier has 40 summed products and the search leaves 12 of them, the counts differ and
  // the label gets the search and the filters added. While the sums are not there yet the count is
  // undefined, which equals no number, so the label tells the filters then too.
  if (request && isWhole) return { products, label: request.filterLabel }
  // The label of the request is kept in front only when it names a supplier; otherwise the chips
  // alone describe the sheet.
  const words = request && key ? [request.filterLabel, ...chips] : chips
  return { products, label: words.join(' · ') || 'All products on this list' }
}

/** As on a receipt: where its settings say nothing, the business and the branch do. */
async function readShop(): Promise<StockCheck['shop']> {
  // None of the four needs another, so they are read at once. If one fails the whole call fails,
  // and the caller decides what that means for the sheet.
  const [receipt, scope, businesses, branches] = await Promise.all([
    getBusinessReceiptSettings({ preferCache: true }),
    getCurrentUserContext(),
    localBusinesses(),
    localBranches(),
  ])
  // The ids of the scope are made numbers first, because the strict comparison would never match a
  // text with a number. Where nothing matches, the receipt settings alone fill the header.
  const business = businesses.find(({ id }) => id === Number(scope.business_id))
  const branch = branches.find(({ id }) => id === Number(scope.branch_id))
  return {
    name: firstText(receipt?.business_name, business?.business_name),
    address: firstText(receipt?.business_address, business?.address),
    phone: firstText(receipt?.business_phone, business?.phone),
    branch: firstText(receipt?.branch_name, branch?.branch_name),
  }
}

/** Makes the sheet on which stock is counted by hand. Its choices stay on the device, also when it is cancelled. */
export function StockCheckPdfDialog({
  request,
  onClose,
}: {
  /**
   * Given when a supplier report asks for the sheet. Without it the sheet follows the screen.
   */
  request?: StockCheckRequest
  onClose: () => void
}) {
  const { products, label } = useScope(request)
  const { canViewCost } = useProductRights()
  // Nothing is lost by closing, since each choice is stored as it is made. The form starts from
  // what was stored last.
  const form = useForm({
    initial: stockCheckSettings.read(),
    holdsWork: false,
    async save(values) {
      // Stops before anything is read or rendered, so an empty sheet is never saved.
      if (products.length === 0) throw new Refusal('No products match the current filters.')
      // The fields may still hold text just as it was typed, so the values are put right here as
      // well and not only when they are stored.
      const settings = normalizeStockCheckPdfSettings(values)
      // The supplier names are taken from the state at the moment of saving. The right to see
      // costs is passed on apart from the settings, because stored columns may date from a user
      // who had it. A shop that cannot be read gives an empty header and does not stop the sheet.
      const file = await renderStockCheckPdf({
        rows: buildStockCheckRows(products, catalogueState.getState().names.supplierById, settings),
        settings,
        filterLabel: label,
        includeCostSale: canViewCost,
        shop: settings.showBusinessHeader ? await readShop().catch(() => ({})) : {},
      })
      // The first ten characters of the time are the day, in UTC, so two sheets of one day get the
      // same name.
      await saveFile(file, `stock_check_${nowIsoUtc().slice(0, 10)}.pdf`)
    },
    failure: 'Could not create the PDF.',
  })
  const { values } = form

  /** The fields keep what is typed; only what is stored is put right. */
  function change(changes: Partial<StockCheckPdfSettings>) {
    form.set(changes)
    // The values are still those of this render and do not have the changes yet, so the changes
    // are laid over them before storing. This goes one level deep: a nested value such as the
    // columns must come whole.
    stockCheckSettings.write(normalizeStockCheckPdfSettings({ ...values, ...changes }))
  }

  // The form is passed on as unchanged, since its choices are already stored and a download makes
  // sense without touching any. The title is put right on leaving its field, not while typing,
  // where it would change under the user's hands. The column switches are those offered for the
  // user's right to see costs, and each change copies the other columns along, or they would be
  // lost.
  return (
    <FormDialog
      size="lg"
      title="Stock check PDF"
      historyMark="stock-pdf-ovl-"
      about={
        <>
          Downloading <strong className="text-ink">{products.length.toLocaleString()}</strong> products ·{' '}
          {label}
        </>
      }
      saveLabel="Download report"
      busyLabel="Creating report…"
      form={{ ...form, isChanged: false }}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-x-6 gap-y-3.5 sm:grid-cols-2">
        <div className="grid min-w-0 grid-cols-1 content-start gap-3.5">
          <TextField
            label="Page header"
            placeholder="Stock check"
            maxLength={80}
            value={values.title}
            onChange={title => change({ title })}
            onBlur={() => form.set({ title: normalizeStockCheckPdfSettings(values).title })}
          />
          <TextArea
            label="Extra header lines"
            placeholder="Shop note, counter name, checked by…"
            maxLength={400}
            value={values.extraLines}
            onChange={extraLines => change({ extraLines })}
          />
          <div className="grid grid-cols-[2fr_3fr] gap-2">
            <Select
              label="Sort by"
              options={STOCK_CHECK_SORT_OPTIONS}
              value={values.sortBy}
              onChange={sortBy => change({ sortBy })}
            />
            <Select
              label="Order"
              options={ORDERS}
              value={values.sortDir}
              onChange={sortDir => change({ sortDir })}
            />
          </div>
          <Choice
            label="Page"
            options={PAGES}
            value={values.orientation}
            onChange={orientation => change({ orientation })}
          />
        </div>
        <div className="grid content-start gap-3.5">
          <div>
            <ToggleRow
              label="Shop name from receipt settings"
              checked={values.showBusinessHeader}
              onChange={showBusinessHeader => change({ showBusinessHeader })}
            />
            <ToggleRow
              label="Printer marks (crop marks)"
              checked={values.showPrinterMarks}
              onChange={showPrinterMarks => change({ showPrinterMarks })}
            />
          </div>
          <fieldset className="grid min-w-0 grid-cols-2 gap-x-3">
            <legend className="mb-1.5 text-sm text-muted">Details on the PDF</legend>
            {offeredColumns(canViewCost).map(({ id, text }) => (
              <ToggleRow
                key={id}
                label={text}
                checked={values.columns[id] === true}
                onChange={isOn => change({ columns: { ...values.columns, [id]: isOn } })}
              />
            ))}
          </fieldset>
        </div>
      </div>
    </FormDialog>
  )
}
