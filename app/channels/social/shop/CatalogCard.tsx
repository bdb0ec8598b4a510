/*
 * Lists what the linked WhatsApp catalog holds, joined from two sources: the items read for this
 * card and the products marked in the hub. The hub also stands in when the card's own read has no
 * items. Marked products come first, each with a state that tells whether it has reached the
 * catalog.
 */
import type { MetaCatalogItems, MetaHub } from '../../../../common/social/answers'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { metaPath, useMeta } from '../metaService'
import { dotted, Hint, Row, Rows, Section, Warning } from '../parts'
import { ALREADY_CONNECTED, catalogNote } from './catalogNote'

export function CatalogCard({
  businessId,
  isLinked,
  hub,
}: {
  businessId: number
  isLinked: boolean
  hub?: MetaHub
}) {
  const { data, error } = useMeta<MetaCatalogItems>(
    isLinked ? metaPath('catalog/items', { business_id: businessId }) : null,
    'Could not read the WhatsApp catalog',
  )
  // A failed read wins over the attachment note. Before data arrives catalogNote gets undefined
  // and returns an empty text. The already-connected text is compared by value below to show it as
  // a plain message, not a warning.
  const note = error || catalogNote(data?.whatsapp_catalog)
  const items = data?.items.length ? data.items : (hub?.catalog.items ?? [])
  const marked = hub?.catalog.pos_products ?? []
  // A marked product that is not sent yet does not count as being in the catalog. With one such
  // product and no items this is true, so the "No products" line can stand above a list with that
  // one row. The line also waits for data when a catalog is linked, so it does not show during
  // loading.
  const isEmpty = items.length === 0 && !marked.some(product => product.catalog_status === 'in_catalog')
  return (
    <Section title="Already in the WhatsApp catalog">
      <Hint>These are the products Meta already has in the catalog linked to this shop.</Hint>
      {note === ALREADY_CONNECTED ? <Message>{note}</Message> : <Warning>{note}</Warning>}
      {isEmpty && !note && (data || !isLinked) && (
        <p>No products are in the WhatsApp catalog yet. Add one below, then send it.</p>
      )}
      {marked.length + items.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, so that the set-up below stays within reach
        <section aria-label="Catalog" tabIndex={0} className="max-h-72 overflow-y-auto">
          <Rows>
            {marked.map(({ id, name, item_code, catalog_status }) => (
              <Row key={id} title={dotted(name, item_code)}>
                {catalog_status === 'in_catalog' ? (
                  <State tone="good">In catalog</State>
                ) : (
                  <State tone="warn">Not sent yet</State>
                )}
              </Row>
            ))}
            {items.map(({ id, name, retailer_id, price, availability }) => (
              <Row
                key={`item ${id}`}
                title={name || retailer_id || 'Product'}
                note={dotted(retailer_id, price, availability)}
              />
            ))}
          </Rows>
        </section>
      )}
    </Section>
  )
}
