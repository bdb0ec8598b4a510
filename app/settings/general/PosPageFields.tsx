/*
 * Shows the POS page settings and saves each one as soon as it is changed, with no save button.
 * The values start from the copy stored on this device, pass through `useInstantSettings`, which
 * also supplies the fault to show, and are read again when the settings are announced as changed.
 * Switches need an owner or admin, while the receipt choice is open to everyone.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import { useAuth } from '../../auth/session'
import { fetchPosPageSettings, localPosPageSettings, updatePosPageSettings } from '../../data/posPageSettings'
import { onAppEvent } from '../../foundation/events'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Message } from '../../ui/form/Message'
import { useInstantSettings } from '../useInstantSettings'
import { SaleReceiptSettingsField } from './SaleReceiptSettingsField'

const LABELS = {
  skipCashRegistry: 'Skip cash registry',
  recheckCompletedBill: 'Recheck completed bill',
  saveDiscountLocally: 'Save discount locally — apply automatically next time',
  openclawBillServerRelay: 'Send bill on WhatsApp via OpenClaw (server)',
}
/**
 * Derived from the labels, so a new switch must also get a help text from every caller, or the
 * types do not match.
 */
type Switch = keyof typeof LABELS

const RECHECK_HELP =
  'Verify every item by scanning or tapping before saving the sale. Editing the bill starts a fresh recheck.'
/**
 * Begins with a space because it directly follows `about`. It is withheld while permissions load,
 * so that an owner does not see it for a moment.
 */
const WHO_MAY = ' Everyone can change the default receipt; other settings require an owner or admin.'

interface PosPageFieldsProps {
  about: string
  help: Record<Exclude<Switch, 'recheckCompletedBill'>, ReactNode>
}

/** How the tills of this branch work. The dialog and the page each explain it in their own words. */
export function PosPageFields({ about, help }: PosPageFieldsProps) {
  const { isOwnerOrAdmin, loading } = usePermissions()
  const { values, change, fault } = useInstantSettings(
    useStoredSettings(),
    updatePosPageSettings,
    'Failed to save POS page settings',
  )
  // The name serves as label key, value key and changed field, so each switch sends only its own
  // setting.
  const toggle = (name: Switch) => (
    <ToggleRow
      as="switch"
      label={LABELS[name]}
      help={name === 'recheckCompletedBill' ? RECHECK_HELP : help[name]}
      checked={values[name]}
      disabled={!isOwnerOrAdmin}
      onChange={isOn => change({ [name]: isOn })}
    />
  )
  return (
    <div className="grid grid-cols-1 gap-3.5">
      <p className="text-muted text-sm">
        {about}
        {!loading && !isOwnerOrAdmin && WHO_MAY}
      </p>
      <Message isFault>{fault}</Message>
      {toggle('skipCashRegistry')}
      {toggle('recheckCompletedBill')}
      <SaleReceiptSettingsField
        value={values.saleReceiptMethod}
        onChange={saleReceiptMethod => change({ saleReceiptMethod })}
      />
      {toggle('saveDiscountLocally')}
      {toggle('openclawBillServerRelay')}
    </div>
  )
}

function useStoredSettings() {
  const { user } = useAuth()
  // Read from the device at once, so the first render already has values and needs no loading
  // state.
  const [stored, setStored] = useState(() => localPosPageSettings(user))
  useEffect(() => {
    const read = () => setStored(localPosPageSettings(user))
    // The initial state is computed only on mount; after a change of user this replaces the
    // previous user's settings.
    read()
    // The result is not used here: what is displayed comes from the stored copy, which `read`
    // takes again on `generalSettingsChanged`.
    void fetchPosPageSettings()
    return onAppEvent('generalSettingsChanged', read)
  }, [user])
  return stored
}
