/*
 * Draws the summary figures, a picker of sources and, once something is chosen, its rows. Every
 * choice goes through `open`: the unsynced button passes UNSYNCED, the picker passes the matching
 * source or null, and the rows section passes the same selection again with its cap. What stands
 * below the picker is read from `shown`, so this component keeps no state of its own.
 */
import { sumOf } from '../../../../common/money'
import { counted } from '../../../../common/text/counted'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { warning } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { Figures } from '../../../ui/page/Figures'
import { type Overview, type Selection, UNSYNCED } from './contents'
import { RowsSection } from './RowsSection'
import type { useRows } from './useRows'

/**
 * The type is part of the key, so a store and a table of the same name stay two options:
 * `store:products` and `table:products`.
 */
const keyOf = ({ type, name }: Selection) => `${type}:${name}`

export function BrowseView({ sources, shown, open }: Pick<Overview, 'sources'> & ReturnType<typeof useRows>) {
  const stores = sources.filter(({ type }) => type === 'store')
  const tables = sources.filter(({ type }) => type === 'table')
  const unsynced = sources.find(({ type }) => type === 'nosid')?.count ?? 0
  // A store that is not among the sources reads as 0.
  const rowsIn = (store: string) => (stores.find(({ name }) => name === store)?.count ?? 0).toLocaleString()
  // Only stores are summed. The kinds in `tables` are rows of that one store, so adding them too
  // would count them twice.
  const totalRows = sumOf(stores, ({ count }) => count).toLocaleString()
  const options = sources.map(source => ({
    value: keyOf(source),
    label:
      source.type === 'nosid'
        ? `No server ID — unsynced (${source.count})`
        : `${source.name} (${source.count.toLocaleString()})`,
  }))

  return (
    <>
      <Figures
        label="Offline DB summary"
        title="Offline DB summary"
        figures={[
          {
            label: 'Tables',
            value: tables.length.toLocaleString(),
            note: `${tables.filter(({ count }) => count > 0).length} with data`,
          },
          { label: 'Stores', value: String(stores.length), note: `${stores.length - 1} dedicated` },
          {
            label: 'Total rows',
            value: totalRows,
            note: `products ${rowsIn('products')} · stock ${rowsIn('stock_movements')} · other ${rowsIn('tables')}`,
          },
        ]}
      />
      {unsynced > 0 && (
        <Button
          variant="accent-soft"
          className="h-auto! min-h-11 whitespace-normal!"
          disabled={shown?.isLoading}
          onClick={() => open(UNSYNCED)}
        >
          <Icon of={warning} />
          {counted(unsynced, 'record')} without server ID — tap to view & copy
        </Button>
      )}
      <Select
        label={`Select table · ${tables.length} tables · ${totalRows} rows`}
        options={[{ value: 'none', label: '-- Select a table --' }, ...options]}
        value={shown ? keyOf(shown.selection) : 'none'}
        onChange={key => open(sources.find(source => keyOf(source) === key) ?? null)}
      />
      {shown && (
        <RowsSection key={keyOf(shown.selection)} shown={shown} onLoad={cap => open(shown.selection, cap)} />
      )}
    </>
  )
}
