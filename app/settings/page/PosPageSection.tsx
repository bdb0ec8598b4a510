/*
 * Gives the shared POS page fields the longer wording used on the settings page. It holds text
 * alone, with no state and no saving.
 */
import { PosPageFields } from '../general/PosPageFields'

const ABOUT =
  'Saved for this branch. Skip cash registry uses one day till for this branch — if a register is already open, POS reuses it instead of opening another.'

/**
 * Each key names the setting its text explains. The texts promise behaviour that is carried out
 * elsewhere, such as closing the till at midnight, so a change there needs a change here.
 */
const HELP = {
  skipCashRegistry:
    'Off by default. Turn on to share one automatic register with every user and device in this branch, without an opening count or device lock. You can still Close (F5) to count cash and close the till. After a manual close it stays closed until the next local day (or until you open again). At midnight an unclosed till is closed at expected balance.',
  saveDiscountLocally:
    'When you apply a discount to an item in the cart, that discount is saved. The next time you add the same item, the discount will be applied automatically.',
  openclawBillServerRelay:
    'Uses the API to reach your OpenClaw gateway (WhatsApp must be connected there). If disabled or the server is not configured, the POS opens WhatsApp with the bill text as before. On the API host set OPENCLAW_GATEWAY_URL and OPENCLAW_BEARER_TOKEN.',
}

export const PosPageSection = () => <PosPageFields about={ABOUT} help={HELP} />
