/*
 * Draws one branch as a menu item with its name and code, today's sales, refused changes and a
 * mark for the current branch. It holds no state: the figures come from `useBranchStats` through
 * `BranchSelector`, which also decides what a choice does.
 */
import { Menu } from '@base-ui/react/menu'
import { formatApiTimeShort } from '../../../common/time/dateDisplay'
import type { Branch } from '../../auth/types'
import { Icon } from '../../ui/controls/Icon'
import { check } from '../../ui/controls/icons'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import type { BranchSales } from './useBranchStats'

interface BranchRowProps {
  branch: Branch
  isCurrent: boolean
  isDisabled: boolean
  sales?: BranchSales
  errors?: number
  onChoose: () => void
}

/**
 * Rounds to whole units before grouping the digits, so 1234.5 reads 'Rs. 1,235' where the locale
 * groups with commas.
 */
const formatBranchSalesAmount = (total: number) => `Rs. ${Math.round(total).toLocaleString()}`

/**
 * Missing or zero `errors` give no badge, and sales appear only when the total or the number of
 * bills is above zero. Without a last bill its time and the tooltip are left out.
 */
export function BranchRow({ branch, isCurrent, isDisabled, sales, errors, onChoose }: BranchRowProps) {
  const lastBill = sales?.lastBillAt && formatApiTimeShort(sales.lastBillAt)
  return (
    <Menu.Item
      className="ui-option branches__row"
      aria-current={isCurrent || undefined}
      disabled={isDisabled}
      onClick={onChoose}
    >
      <PageIcon name={branch.is_main_branch ? 'dashboard' : 'shopfront'} size={22} />
      <span className="branches__name">
        <b>{branch.branch_name ?? `Branch ${branch.id}`}</b>
        <small>{branch.branch_code}</small>
      </span>
      {errors ? (
        <span className="branches__errors" title={`${errors} outbox ${errors === 1 ? 'error' : 'errors'}`}>
          {errors} err
        </span>
      ) : null}
      {sales && (sales.total > 0 || sales.bills > 0) && (
        <span className="branches__sales">
          <b>{formatBranchSalesAmount(sales.total)}</b>
          <small title={lastBill ? `Last bill ${lastBill}` : undefined}>
            {sales.bills} {sales.bills === 1 ? 'bill' : 'bills'}
            {lastBill && ` · ${lastBill}`}
          </small>
        </span>
      )}
      <span className="branches__mark">{isCurrent && <Icon of={check} size={16} />}</span>
    </Menu.Item>
  )
}
