import { type AiSettings, keyField, normalizeAiSettings, PROVIDERS } from '../../common/ai/aiSettings'
import type { Queries } from '../database/database'
import type { Vault } from '../secrets/vault'

export interface Branch {
  businessId: number
  branchId: number
}

/** The same settings with every key that is set passed through `change`. */
export function mapKeys<Settings extends Partial<AiSettings>>(
  settings: Settings,
  change: (key: string) => string,
): Settings {
  const changed = PROVIDERS.map(keyField).flatMap(field => {
    const key = settings[field]
    return key ? [[field, change(key)]] : []
  })
  return { ...settings, ...Object.fromEntries(changed) }
}

const ownerOf = ({ businessId, branchId }: Branch) => `ai:${businessId}:${branchId}`

/** With the keys in the clear: never an answer. */
export async function readAiSettings(queries: Queries, vault: Vault, branch: Branch): Promise<AiSettings> {
  const [row] = await queries.query(
    'select settings from ai_settings where business_id = $1 and branch_id = $2',
    [branch.businessId, branch.branchId],
  )
  return mapKeys(normalizeAiSettings(row?.settings), sealed => vault.open(sealed, ownerOf(branch)))
}

/** What is not named stays: another device may be changing it. */
export async function changeAiSettings(
  queries: Queries,
  vault: Vault,
  branch: Branch,
  changes: Partial<AiSettings>,
) {
  await queries.query(
    `insert into ai_settings (business_id, branch_id, settings) values ($1, $2, $3)
     on conflict (business_id, branch_id) do update set settings = ai_settings.settings || excluded.settings`,
    [branch.businessId, branch.branchId, mapKeys(changes, key => vault.seal(key, ownerOf(branch)))],
  )
}
