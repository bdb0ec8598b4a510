/*
 * Puts the address printing screen together: four sources of entries on tabs, one selection across
 * all of them, the print setup and the dialogs. Saved and manual entries come from the device
 * book, customers and suppliers from the optional shop. All are pooled for the selection, which
 * then feeds both printing and the entry actions, so the hooks have to run in that order,
 * beginning with the book. Without a shop the screen still works on saved and manual addresses,
 * and the contact dialog is never shown.
 */
import { useEffect, useMemo, useState } from 'react'
import { deviceSetting } from '../../../foundation/deviceSetting'
import type { Reading } from '../../../foundation/reading/useReading'
import { lsColon } from '../../../foundation/slot'
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'
import { Tabs } from '../../../ui/controls/Tabs'
import { PageIcon } from '../../../ui/page/icons/PageIcon'
import { openDeviceBook } from '../book/deviceBook'
import { AddressPrintingGuideModal } from '../guide/AddressPrintingGuideModal'
import { getAddressLabelLayout } from '../sheets/layouts'
import { type AddressListEntry, NO_FILTERS, SOURCES, type Source, showAddressStatus } from './entries'
import { AddressFormCard } from './forms/AddressFormCard'
import { ContactAddressDialog } from './forms/ContactAddressDialog'
import { ManualLabelCard } from './forms/ManualLabelCard'
import { useEntryActions } from './forms/useEntryActions'
import { EntryList } from './list/EntryList'
import { AddressPrintSettingsDialog } from './setup/AddressPrintSettingsDialog'
import { PrintBar, PrintButtons } from './setup/PrintBar'
import { PrintSetup } from './setup/PrintSetup'
import type { FoundSender } from './setup/printSettings'
import { usePrinting } from './setup/usePrinting'
import { useManualEntries, useSavedEntries } from './useOwnEntries'
import { useSelection } from './useSelection'

/** What a signed-in member brings. */
interface Shop {
  /**
   * Decides which device book is opened. Null opens the same one as having no shop at all.
   */
  businessId: number | null
  /**
   * As long as a reading has no data, its list counts as empty here, while its "forms" go to the
   * list separately.
   */
  customers: Reading<AddressListEntry[]>
  suppliers: Reading<AddressListEntry[]>
  sender: FoundSender | undefined
  whyNoEdit: (contact: AddressListEntry) => string | undefined
  /**
   * Must reject when the save fails, because a contact is selected as soon as this resolves.
   */
  saveContact: (contact: AddressListEntry) => Promise<void>
}

const TABS: Source[] = ['saved', 'customers', 'suppliers', 'manual']
/**
 * One shared array instead of a new [] at each render. It is a dependency of the memos below,
 * which would otherwise be worked out again every time while a list is missing, and the selection
 * would be handed a new pool with each render.
 */
const NOBODY: AddressListEntry[] = []
/**
 * Kept per device. Anything other than a stored true counts as not seen.
 */
const guideSeen = deviceSetting(lsColon('addressPrinter:guideSeen:v1'), stored => stored === true)

export function AddressScreen({ shop }: { shop?: Shop }) {
  // State keeps the first book for as long as the screen is mounted. A change of businessId alone
  // does not switch books; for that the screen has to be mounted anew.
  const [book] = useState(() => openDeviceBook(shop?.businessId ?? null))
  const { saved, reload } = useSavedEntries(book)
  const [manual, changeManual] = useManualEntries(book)
  const [customers = NOBODY, suppliers = NOBODY] = [shop?.customers.data, shop?.suppliers.data]
  const lists = { saved: saved ?? NOBODY, customers, suppliers, manual }
  // These entries also supply the suggestions in the address form. Manual labels are left out here
  // and join only for the selection.
  const known = useMemo(
    () => [...lists.saved, ...customers, ...suppliers],
    [lists.saved, customers, suppliers],
  )
  const selection = useSelection(useMemo(() => [...known, ...manual], [known, manual]))
  const printing = usePrinting(book, selection, shop?.sender)
  const actions = useEntryActions({
    ...{ book, saved: lists.saved, reload, changeManual, selection },
    whyNoEdit: shop?.whyNoEdit,
  })

  const [tab, setTab] = useState<Source>('saved')
  // One set for all four tabs, partly reset when the tab changes.
  const [filters, setFilters] = useState(NO_FILTERS)
  // Guide and settings share this state, so they cannot both be open. On the first visit the guide
  // opens by itself: the flag is read while rendering, before the effect below writes it.
  const [dialog, setDialog] = useState<'guide' | 'settings' | null>(guideSeen.read() ? null : 'guide')
  // Written on mounting and not on closing, so leaving the screen with the guide still open counts
  // as having seen it.
  useEffect(() => guideSeen.write(true), [])

  // "saved" is undefined until the book has been read, and only that tells a loading list from an
  // empty one, since lists.saved is an empty array in both cases. Manual entries have no reading
  // to wait for.
  const forms = {
    saved: { status: saved ? 'ready' : 'loading' } as const,
    customers: shop?.customers.forms,
    suppliers: shop?.suppliers.forms,
    manual: undefined,
  }
  const { settings } = printing
  const close = () => setDialog(null)

  return (
    <div className="grid grid-cols-1 gap-space">
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-0 flex-1 basis-80 text-sm text-muted">{SOURCES[tab].help}</p>
        <Chip>
          <span className="max-w-32 truncate sm:max-w-48">{settings.storeName || 'Store'}</span>
        </Chip>
        <Button variant="ghost" onClick={() => setDialog('guide')}>
          Guide
        </Button>
        <Button variant="ghost" onClick={() => setDialog('settings')}>
          Settings
        </Button>
        <div className="flex gap-2 max-sm:hidden">
          <PrintButtons printing={printing} selection={selection} />
        </div>
      </div>
      <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-[minmax(0,6fr)_minmax(0,5fr)]">
        <Tabs
          label="Address source"
          value={tab}
          onChange={next => {
            setTab(next)
            // Search, city, balance and address filters belong to the list just left: a city
            // picked among customers could hide every supplier. The order is a habit and stays, so
            // { city: 'GALLE', sort: 'balance' } becomes { city: '', sort: 'balance' }.
            setFilters({ ...NO_FILTERS, sort: filters.sort })
          }}
          tabs={TABS.map(id => ({
            id,
            label: (
              <span className="flex items-center gap-1.5 max-sm:-mx-1.5 max-sm:text-sm">
                <span className="max-sm:hidden">
                  <PageIcon name={SOURCES[id].icon} size={18} />
                </span>
                {SOURCES[id].label} <span className="text-xs tabular-nums">{lists[id].length}</span>
              </span>
            ),
          }))}
        >
          <div className="grid grid-cols-1 gap-space">
            {/* Only hidden, so that a look at another tab loses nothing that was typed. */}
            <div hidden={tab !== 'saved'}>
              <AddressFormCard
                book={book}
                saved={lists.saved}
                known={known}
                form={actions.form}
                onForm={actions.setForm}
                onSaved={reload}
              />
            </div>
            <div hidden={tab !== 'manual'}>
              <ManualLabelCard
                onAdd={actions.addManual}
                onPrint={entry => printing.printEntries([entry], { clear: false })}
              />
            </div>
            <EntryList
              source={tab}
              entries={lists[tab]}
              forms={forms[tab]}
              filters={filters}
              onFilters={setFilters}
              context={{ book, selection, actions, printCount: printing.printCount }}
            />
          </div>
        </Tabs>
        <PrintSetup printing={printing} selection={selection} />
      </div>
      <PrintBar printing={printing} selection={selection} />

      {dialog === 'settings' && (
        <AddressPrintSettingsDialog
          settings={{ ...settings, colorMode: printing.options.colorMode }}
          onSave={printing.saveSettings}
          onClose={close}
        />
      )}
      {shop && actions.contact && (
        <ContactAddressDialog
          contact={actions.contact}
          onSave={async contact => {
            // The order matters: if the save rejects, the next line is not reached and a contact
            // whose address was not stored stays unselected.
            await shop.saveContact(contact)
            selection.add(contact.id)
          }}
          onClose={actions.closeContact}
        />
      )}
      <AddressPrintingGuideModal
        isOpen={dialog === 'guide'}
        onClose={close}
        businessName={settings.businessName}
        phone={settings.phone1}
        onApplyLayout={layoutId => {
          // Called by the guide just before it closes itself, so the dialog state needs no change
          // here.
          printing.setOptions({ layoutId })
          showAddressStatus(`Layout set to A4 ${getAddressLabelLayout(layoutId).label}!`)
        }}
      />
    </div>
  )
}
