/*
 * Shows and changes the business and branch that the products will go to. The choice is not kept
 * here: both selects write to the shared tenant selection, and the new values come back through
 * the `selection` prop. The branch list follows from the chosen business, so the business has to
 * be picked first. The panel disables both selects while an import is unfinished.
 */
import { Select } from '../../../ui/controls/Select'
import { State } from '../../../ui/controls/State'
import {
  branchesOf,
  selectBranchById,
  selectBusinessById,
  type TenantSelection,
} from '../../tenants/selection'
import { Fields } from '../parts'

export function ImportTarget({ selection, disabled }: { selection: TenantSelection; disabled: boolean }) {
  const { businesses, selectedBusiness: business, selectedBranch: branch } = selection
  const branches = branchesOf(selection)
  // An empty branch list has two causes, and the placeholder tells them apart: no business is
  // chosen yet, or the chosen one has no branches.
  const noBranch = business ? 'No branches found' : 'Select Business first'
  // The id stands beside the name because names may be equal or empty. An empty business name with
  // id 7 gives "Business #7 (#7)" in the list. With nothing chosen the value is null, so the
  // placeholder shows.
  return (
    <>
      <p className="flex flex-wrap items-center gap-2 text-sm *:max-w-full *:overflow-hidden">
        Import Target:
        <State tone={business ? 'good' : 'warn'}>
          {business ? `${business.business_name} (#${business.id})` : 'No Business Selected'}
        </State>
        <State tone={branch ? 'good' : 'warn'}>
          {branch ? `${branch.branch_name} (#${branch.id})` : 'No Branch Selected'}
        </State>
      </p>
      <Fields>
        <Select
          hideLabel
          label="Select Business"
          placeholder="Select Business..."
          disabled={disabled}
          options={businesses.map(({ id, business_name }) => ({
            value: id,
            label: `${business_name || `Business #${id}`} (#${id})`,
          }))}
          value={business?.id ?? null}
          onChange={id => selectBusinessById(selection, id)}
        />
        <Select
          hideLabel
          label="Select Branch"
          placeholder={branches.length > 0 ? 'Select Branch...' : noBranch}
          disabled={disabled || branches.length === 0}
          options={branches.map(({ id, branch_name, is_main }) => ({
            value: id,
            label: `${branch_name || `Branch #${id}`} (#${id})${is_main ? ' · Main' : ''}`,
          }))}
          value={branch?.id ?? null}
          onChange={id => selectBranchById(selection, id)}
        />
      </Fields>
    </>
  )
}
