import { useServerSummary } from '../data/products/useServerSummary'
import { useLive } from '../storage/live/useLive'
import { getStoreCount } from '../storage/reads/queries'
import { Button } from '../ui/controls/Button'
import { Icon } from '../ui/controls/Icon'
import { plus } from '../ui/controls/icons'

/** The next step of a new shop. A new device of an old one has no products either, until the server has sent them. */
export function FirstProduct({ onAdd }: { onAdd: () => void }) {
  const { data: count } = useLive(['products'], () => getStoreCount('products'))
  const total = useServerSummary(count === 0)?.total
  if (count !== 0 || total !== 0) return null
  return (
    <Button size="lg" className="mx-auto mb-space flex" onClick={onAdd}>
      <Icon of={plus} />
      Add your first product
    </Button>
  )
}
