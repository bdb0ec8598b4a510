export const ALREADY_CONNECTED =
  'This catalog is already connected to the shop WhatsApp number. The catalog icon and cart are on. Products you add below show in that catalog.'

/** A number of the WhatsApp Business app has its catalog already, which the service tells as a refusal. */
export function catalogNote(attachment = ''): string {
  if (attachment === 'app_catalog' || /smb|\(#10\)/i.test(attachment)) return ALREADY_CONNECTED
  return ['linked', 'already', 'missing_waba_or_catalog'].includes(attachment) ? '' : attachment
}
