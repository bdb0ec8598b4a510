/*
 * Gathers what a voucher print needs: the design kept on the device, the branding of the shop and
 * a logo ready for print. The effect asks the server through syncDesign, which writes its result
 * into the same device copy that the hook reads, so its answer is not used here.
 */
import { useEffect, useMemo, useState } from 'react'
import type { VoucherPrintSettings } from '../../../../../common/vouchers/printSettings'
import { useAuth } from '../../../../auth/session'
import { useLive } from '../../../../storage/live/useLive'
import { loadVoucherBranding } from '../card/branding'
import { makeLogoTransparent } from '../card/pictures'
import type { VoucherPrintOptions } from '../sheets/voucherSheets'
import { type Business, localDesign, syncDesign } from './designStore'

/** The design of the business as this device knows it, brought up to date now and whenever the network returns. */
export function useVoucherDesign() {
  const business: Business = useAuth().user?.business_id ?? 'local'
  const design: VoucherPrintSettings = localDesign(business).use()
  // Holds the business and not a mere flag, so hasAskedServer turns false by itself when the
  // business changes. A failed answer counts as asked too.
  const [askedFor, setAskedFor] = useState<Business>()
  const { data } = useLive(
    ['business_receipt_settings', 'businesses'],
    () => loadVoucherBranding(business),
    business,
  )
  const { storeName = 'Gift Voucher', receiptLogo = '' } = data ?? {}
  // The logo of the design goes before the one of the receipts.
  const logo = usePrintedLogo(design.logo || receiptLogo, design.style.logoTransparent)

  useEffect(() => {
    const ask = () => void syncDesign(business).then(() => setAskedFor(business))
    ask()
    window.addEventListener('online', ask)
    return () => window.removeEventListener('online', ask)
  }, [business])

  const options: VoucherPrintOptions = useMemo(() => ({ design, storeName, logo }), [design, storeName, logo])
  return { business, options, receiptLogo, hasAskedServer: askedFor === business }
}

/** The logo as it is given, until its background is taken off. */
function usePrintedLogo(source: string, isTransparent: boolean): string {
  const [cleared, setCleared] = useState({ source: '', logo: '' })
  useEffect(() => {
    // Clearing takes time; a result that arrives after the logo has changed is dropped.
    let isWanted = true
    if (source && isTransparent)
      void makeLogoTransparent(source).then(logo => isWanted && setCleared({ source, logo }))
    return () => {
      isWanted = false
    }
  }, [source, isTransparent])
  // The source is kept beside its result, so the cleared picture of a former logo is never shown
  // for a new one.
  return isTransparent && cleared.source === source ? cleared.logo : source
}
