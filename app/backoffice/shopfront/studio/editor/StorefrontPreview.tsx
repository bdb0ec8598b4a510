import { useCallback, useState } from 'react'
import { createPortal } from 'react-dom'
import { StorefrontRenderer } from '../../../../shop/renderer/StorefrontRenderer'
import type { StorefrontProps } from '../../../../shop/renderer/storefront'
import rules from '../../../../shop/renderer/storefront.css?inline'

/** The shop's page in a scope of its own, which the back office's styles do not reach. */
export function StorefrontPreview(props: StorefrontProps) {
  const [scope, setScope] = useState<ShadowRoot | null>(null)
  // An element takes a shadow root only once.
  const attach = useCallback((host: HTMLElement | null) => {
    if (host) setScope(host.shadowRoot ?? host.attachShadow({ mode: 'open' }))
  }, [])
  const page = (
    <>
      <style>{rules}</style>
      <StorefrontRenderer {...props} />
    </>
  )
  return (
    <div ref={attach} data-storefront-preview className="isolate">
      {scope && createPortal(page, scope)}
    </div>
  )
}
