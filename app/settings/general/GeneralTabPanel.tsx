/*
 * Lays out the general settings as groups: the cash register, the POS page switches and, if the
 * user's rights allow it, push notifications. It holds no settings itself; the fields load and
 * save their own, and this panel gives them only their wording and a way to close.
 */
import { usePermissions } from '../../auth/permissions'
import { Group } from '../Group'
import { offersNotifications } from '../notifications/offersNotifications'
import { PushGroup } from '../notifications/PushGroup'
import { CashRegisterBox } from './CashRegisterBox'
import { PosPageFields } from './PosPageFields'

const ABOUT =
  'Saved for this branch. Skip cash registry uses one day till for this branch — already-open registers are reused.'

/**
 * Keyed by the switches of `PosPageFields`. `recheckCompletedBill` is absent because its help is
 * the same everywhere and is kept there. An entry may be markup as well as plain text.
 */
const HELP = {
  skipCashRegistry:
    'Off by default. Turn on to share one automatic register with every user and device in this branch, without an opening count or device lock. You can still Close to count cash. After a manual close it stays closed until the next local day.',
  saveDiscountLocally:
    'When you apply a discount to an item in the cart, that discount is saved. The next time you add the same item to the cart, the discount will be applied automatically.',
  openclawBillServerRelay: (
    <>
      When enabled, tapping the WhatsApp icon tries your API first (it must relay to an OpenClaw gateway with
      WhatsApp linked). If that is not set up or fails, the app falls back to opening WhatsApp with the bill
      text as before. Set <code>OPENCLAW_GATEWAY_URL</code> and <code>OPENCLAW_BEARER_TOKEN</code> on the API
      server.
    </>
  ),
}

/**
 * `onClose` is handed to the register box, which calls it after asking for another register.
 */
export function GeneralTabPanel({ onClose }: { onClose: () => void }) {
  const rights = usePermissions()
  return (
    <section className="mx-auto grid max-w-180 grid-cols-1 gap-3.5">
      <h3 className="font-semibold">General Settings</h3>
      <Group title="Cash Register">
        <CashRegisterBox onLeave={onClose} />
      </Group>
      <Group title="POS Page Settings">
        <PosPageFields about={ABOUT} help={HELP} />
      </Group>
      {offersNotifications(rights) && <PushGroup />}
    </section>
  )
}
