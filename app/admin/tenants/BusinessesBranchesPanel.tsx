/*
 * Holds the selected business and branch and shows one of four tools that work on them. The lists
 * come from useTenantLists, the selection is kept here, and both travel to the open tool as one
 * TenantSelection whose callbacks lead back to this state. Because the selection sits above the
 * tools, it survives a change of tool, while the tool that is left unmounts and loses its own
 * state. Such a change goes through `afterLeavingImport` first.
 */
import { useState } from 'react'
import type { TenantBranch, TenantBusiness } from '../../../common/console/tenants'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { Icon } from '../../ui/controls/Icon'
import { warning } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { InventoryImportPanel } from '../imports/products/InventoryImportPanel'
import { SheetImportPanel } from '../imports/sheets/SheetImportPanel'
import { SUPPLIER_BILL_IMPORT } from '../imports/sheets/supplierBills'
import { TRANSACTION_IMPORT } from '../imports/sheets/transactions'
import type { TenantSelection } from './selection'
import { TenantWipe } from './TenantWipe'
import { afterLeavingImport } from './unfinishedImport'
import { useTenantLists } from './useTenantLists'

/**
 * `as const` keeps the ids as literal types, so the tool state accepts only these four and a
 * misspelt comparison below fails to compile.
 */
const TOOLS = [
  { id: 'transactions', label: 'Import Transactions (CSV / Excel)' },
  { id: 'bills', label: 'Import Supplier Bills (CSV / Excel)' },
  { id: 'import', label: 'Stock & Product Import (CSV / Excel / PDF)' },
  { id: 'wipe', label: 'Tenant Wipe & Danger Zone' },
] as const

export function BusinessesBranchesPanel() {
  const [tool, setTool] = useState<(typeof TOOLS)[number]['id']>('import')
  const { businesses, branches, isLoading, error, reload } = useTenantLists()
  const [business, setBusiness] = useState<TenantBusiness | null>(null)
  const [branch, setBranch] = useState<TenantBranch | null>(null)

  // A branch belongs to one business, so choosing a business drops the branch. Otherwise an import
  // could receive the id of one business with a branch of another.
  function selectBusiness(chosen: TenantBusiness | null) {
    setBusiness(chosen)
    setBranch(null)
  }
  // The lists can be reloaded while something is selected. Looking the selection up by id takes
  // the fresh record, for example with a new name. If the list does not contain it, the record
  // that was clicked remains, so a reload does not deselect by itself; the wipe tool therefore
  // clears the selection explicitly after a deletion.
  const selection: TenantSelection = {
    businesses,
    branches,
    selectedBusiness: businesses.find(({ id }) => id === business?.id) ?? business,
    selectedBranch: branches.find(({ id }) => id === branch?.id) ?? branch,
    onSelectBusiness: selectBusiness,
    onSelectBranch: setBranch,
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <header className="flex items-start justify-between gap-3">
        <div>
          <h2 className="font-semibold">Businesses & Branches</h2>
          <p className="text-sm text-muted">
            Select a business and branch to import products, stock, transactions or supplier bills, or manage
            tenant cleanup.
          </p>
        </div>
        <Button variant="quiet" className="shrink-0" disabled={isLoading} onClick={reload}>
          {isLoading ? 'Loading…' : 'Refresh'}
        </Button>
      </header>
      <fieldset aria-label="Tools" className="flex min-w-0 flex-wrap gap-2">
        {TOOLS.map(({ id, label }) => (
          <Chip
            key={id}
            on={id === tool}
            onClick={() => id !== tool && afterLeavingImport(() => setTool(id))}
          >
            {id === 'wipe' && <Icon of={warning} size={16} />}
            {label}
          </Chip>
        ))}
      </fieldset>
      <Message isFault>{error}</Message>
      {tool === 'transactions' && <SheetImportPanel description={TRANSACTION_IMPORT} selection={selection} />}
      {tool === 'bills' && <SheetImportPanel description={SUPPLIER_BILL_IMPORT} selection={selection} />}
      {tool === 'import' && <InventoryImportPanel selection={selection} />}
      {tool === 'wipe' && (
        <TenantWipe
          selection={selection}
          isLoading={isLoading}
          reloadLists={reload}
          onClose={() => selectBusiness(null)}
          onClearBranch={() => setBranch(null)}
        />
      )}
    </div>
  )
}
