import type { Grants } from '../../../common/records/kinds'
import { withGrantIds } from '../../../common/staff/permissions'

export function grantRows(json: string): object[] {
  const grants: Grants = JSON.parse(json)
  const { items, ...base } = grants
  return withGrantIds(grants).map(item => ({ ...base, ...item }))
}

/** A change replaces all rights of the person, so that one which was withdrawn is gone everywhere. */
export function grantChange(json: string): object {
  const grants: Grants = JSON.parse(json)
  return { ...grants, _replace_set: true, items: grants.deleted_at ? [] : withGrantIds(grants) }
}
