import type { Queries } from './database'

/**
 * The rows of one business lie together on one machine of a cluster. Every key of such a table holds `business_id`, and
 * none of them refers to a table of the other list.
 */
export const SPREAD_TABLES = [
  'change_counters', // the first: all others follow its division
  'records',
  'address_prints',
  'ai_settings',
  'bulk_edits',
  'customer_types',
  'daily_total_notices',
  'employee_cards',
  'field_edits',
  'gift_voucher_batches',
  'gift_voucher_movements',
  'gift_vouchers',
  'import_files',
  'import_files_deleted',
  'import_contents',
  'import_rows',
  'item_codes',
  'label_templates',
  'pictures',
  'print_addresses',
  'record_aliases',
  'shop_designs',
  'shop_orders',
  'shopper_sessions',
  'shoppers',
  'social_catalog_items',
  'social_chats',
  'social_messages',
  'voucher_print_settings',
  'waiting_references',
]

/** They stay on the machine that the server asks: small ones, and those found without knowing the business. */
export const CENTRAL_TABLES = [
  // People, their devices and what they chose, whichever businesses they work in.
  ...['people', 'passwords', 'sessions', 'codes', 'misses', 'invitations', 'registration_reads'],
  ...['device_blocks', 'device_outboxes', 'device_reports', 'label_devices', 'outbox_actions', 'visits'],
  ...['notification_preferences', 'own_cheque_layouts', 'report_preferences'],
  ...['app_alerts', 'push_keys', 'push_subscriptions'],
  // Found by a secret, an address or a number that one business has for itself.
  ...['ai_clients', 'ai_grants', 'ai_photo_links', 'ai_requests', 'ai_tokens'],
  ...['display_links', 'display_media', 'display_media_pieces', 'display_settings', 'display_tokens'],
  ...['shopfronts', 'social_links', 'social_sign_ins'],
  ...['sms_campaigns', 'sms_jobs', 'sms_pairings', 'sms_phones', 'sms_requests'],
  // On their way between server processes.
  ...['discoverable_tills', 'display_carts', 'display_sockets', 'waiting_displays'],
  ...['relays', 'snapshot_stages', 'stream_files'],
  // The platform's own.
  ...['help_guides', 'logs', 'migrations', 'platform_banks', 'releases', 'server_processes'],
]

/** On a cluster, gives each business its place on one of the machines. On plain PostgreSQL it does nothing. */
export async function spreadTables(tx: Queries): Promise<void> {
  const [cluster] = await tx.query(`select from pg_extension where extname = 'citus'`)
  if (!cluster) return
  const spread = await tx.query<{ name: string }>(
    'select logicalrelid::regclass::text as name from pg_dist_partition',
  )
  const left = SPREAD_TABLES.filter(table => !spread.some(({ name }) => name === table))
  for (const table of left)
    await tx.query(`select create_distributed_table($1, 'business_id', colocate_with => $2)`, [
      table,
      table === 'change_counters' ? 'none' : 'change_counters',
    ])
  // Of a database that was in use before, the rows also lie where they were.
  for (const table of left) await tx.query('select truncate_local_data_after_distributing_table($1)', [table])
}
