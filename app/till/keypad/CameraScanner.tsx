import { lazy, Suspense, useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'
import type { LayerName } from '../screen/layerNames'
import type { Till } from '../screen/tillStore'
import { lookupScannedCode } from '../search/enter'

const ScanDialog = lazy(async () => ({ default: (await import('../../ui/pictures/ScanDialog')).ScanDialog }))

/** Under any other layer a scan would change a bill that is being paid, or sell at a locked till. */
const SCANS_UNDER: readonly LayerName[] = ['searchHistory', 'searchResults', 'saleComplete']

/** The camera in place of a hand scanner. */
export function CameraScanner({ till, onClose }: { till: Till; onClose: () => void }) {
  const isCovered = useStore(till, ({ layers }) => layers.some(({ name }) => !SCANS_UNDER.includes(name)))
  // The till stays loaded behind other pages; its camera does not.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const host = document.querySelector('[data-pos-host]')
    const observer = new MutationObserver(() => close())
    if (host) observer.observe(host, { attributeFilter: ['hidden'] })
    return () => observer.disconnect()
  }, [])
  return (
    <Suspense>
      <ScanDialog
        layout="float"
        paused={isCovered}
        onDetected={code => lookupScannedCode(till, code)}
        onClose={onClose}
      />
    </Suspense>
  )
}
