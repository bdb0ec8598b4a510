/*
 * Shows a branch's accounts as a summary, a search field and a list with balances and row actions.
 * It keeps no state: the search, type filter, opened account and balances come in as props, and
 * each user action goes back out through a callback. The type and search narrow the list, while
 * the summary keeps counting all accounts. Type and search together also form the list's resetKey,
 * so a change of either is a new list to it.
 */
import { formatWholeRupees, sumOf, toCents, toRupees } from '../../../../common/money'
import { plainText } from '../../../../common/text/cleanText'
import type { LedgerAccount } from '../../../data/ledger/accounts'
import { keyOf } from '../../../data/records/links'
import { serverIdOf } from '../../../storage/database/records'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { bank, edit, search as searchIcon, trash } from '../../../ui/controls/icons'
import { SearchField } from '../../../ui/form/SearchField'
import { List, ListRow } from '../../../ui/lists/List'
import { Figures } from '../../../ui/page/Figures'

/**
 * Keyed by the exact, capitalised account_type. A type that is missing here, or an account without
 * one, gets no colour class and is still listed.
 */
const TYPE_COLORS: Record<string, string> = {
  Asset: 'text-good',
  Liability: 'text-bad',
  Equity: 'text-info',
  Revenue: 'text-warn',
  Expense: 'text-accent-ink',
}

/**
 * A callback that is given one account. Result stays void for the actions and is number for
 * balanceOf.
 */
type OfAccount<Result = void> = (account: LedgerAccount) => Result

interface AccountListPanelProps {
  accounts: readonly LedgerAccount[]
  /**
   * Gives rupees, not cents. It is called for each drawn row and for every account in the total,
   * so it should be a cheap lookup.
   */
  balanceOf: OfAccount<number>
  /**
   * Must be an object out of accounts, because rows are compared with it by identity. A copy with
   * the same key would leave no row marked as selected.
   */
  opened: LedgerAccount | undefined
  /** "all", or the one type that is listed. */
  type: string
  search: string
  onSearch: (search: string) => void
  onOpen: OfAccount
  onEdit: OfAccount
  onDelete: OfAccount
}

export function AccountListPanel(props: AccountListPanelProps) {
  const { accounts, balanceOf, opened, type, search, onSearch } = props
  // Type and search must both match, and for the search one of the three texts is enough. Both
  // sides go through plainText, so they are compared in the same form. A search that comes out
  // empty matches every account, since every text includes the empty one.
  const found = accounts.filter(
    ({ account_name, account_code, description, account_type }) =>
      (type === 'all' || account_type === type) &&
      [account_name, account_code, description].some(text => plainText(text).includes(plainText(search))),
  )

  // An account without a server id has not been synced yet, and its note says so. The actions hand
  // over the whole account; confirming a deletion is up to whoever passed onDelete.
  const renderRow = (account: LedgerAccount) => (
    <ListRow
      title={<span className="[overflow-wrap:anywhere]">{account.account_name}</span>}
      note={
        <>
          <span className={TYPE_COLORS[account.account_type ?? '']}>{account.account_type}</span>
          {!serverIdOf(account) && ' · Sync pending'}
        </>
      }
      end={<Balance rupees={balanceOf(account)} />}
      selected={account === opened}
      onClick={() => props.onOpen(account)}
      actionsName={`Actions for ${account.account_name}`}
      actions={[
        { label: 'Edit', icon: <Icon of={edit} />, onSelect: () => props.onEdit(account) },
        { label: 'Delete', icon: <Icon of={trash} />, danger: true, onSelect: () => props.onDelete(account) },
      ]}
    />
  )

  // The empty list has two meanings, told apart by accounts and not by found: no accounts at all,
  // or accounts that the search or type has hidden.
  return (
    <>
      <Summary {...{ accounts, balanceOf }} />
      <SearchField
        label="Search accounts"
        placeholder="Search by name, code, description..."
        value={search}
        onChange={onSearch}
        // One letter is a slip of the finger, and would hide accounts without a visible reason.
        onBlur={() => search.trim().length === 1 && onSearch('')}
      />
      <section aria-label="Your accounts" className="overflow-clip rounded-card bg-surface">
        <h2 className="flex justify-between border-b border-line/55 px-4 py-3 text-sm text-muted">
          <span className="font-semibold">Your accounts</span>
          <span className="tabular-nums">
            {found.length} of {accounts.length}
          </span>
        </h2>
        <List
          items={found}
          getKey={keyOf}
          renderItem={renderRow}
          resetKey={`${type} ${search}`}
          empty={
            accounts.length === 0
              ? { icon: bank, title: 'No Accounts Found', text: 'Creating default account...' }
              : {
                  icon: searchIcon,
                  title: 'No Matching Accounts',
                  text: 'Try a different search or type filter.',
                }
          }
        />
      </section>
    </>
  )
}

function Summary({ accounts, balanceOf }: Pick<AccountListPanelProps, 'accounts' | 'balanceOf'>) {
  // Balances are added as whole cents and only then turned back into rupees, so that fractions do
  // not drift: 0.1 and 0.2 are summed as 10 and 20 cents and give 0.3, not 0.30000000000000004.
  const total = toRupees(sumOf(accounts, account => toCents(balanceOf(account))))
  // The third figure appears only while at least one account lacks a server id.
  const unsent = accounts.filter(account => !serverIdOf(account)).length
  return (
    <Figures
      label="Accounts summary"
      figures={[
        {
          label: 'Total balance',
          value: formatWholeRupees(total),
          note: 'Across all branch accounts',
          sign: total,
        },
        { label: 'Accounts', value: String(accounts.length), note: 'In this branch' },
        ...(unsent > 0
          ? [{ label: 'Awaiting sync', value: String(unsent), note: 'Saved on this device' }]
          : []),
      ]}
    />
  )
}

function Balance({ rupees }: { rupees: number }) {
  // The colour follows the number itself and not its formatted text, so -0.4 is marked as negative
  // however it is printed. Zero is muted, and a positive balance gets no class of its own.
  const look = classes(rupees < 0 && 'text-bad', rupees === 0 && 'font-normal text-muted')
  return <span className={look}>{formatWholeRupees(rupees)}</span>
}
