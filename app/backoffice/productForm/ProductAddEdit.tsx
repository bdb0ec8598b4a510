import { useState } from 'react'
import { Card } from '../../ui/controls/Card'
import { setFormRoot, walkByKey } from './state/enterOrder'
import { createProductFormStore, ProductFormContext } from './state/store'

/** Adds products one after another, or edits the one that is named. */
export function ProductAddEdit({ productId }: { productId?: string | number | null }) {
  const [form] = useState(() => createProductFormStore({ isEdit: productId != null }))
  return (
    <ProductFormContext value={form}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the fields inside */}
      <div ref={root => setFormRoot(form, root)} onKeyDown={event => walkByKey(form, event, () => {})}>
        <Card />
      </div>
    </ProductFormContext>
  )
}
