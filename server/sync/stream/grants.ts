import type { Grants } from '../../../common/records/kinds'
import { PERMISSIONS } from '../../../common/staff/permissions'

const catalogue = Object.entries(PERMISSIONS).flatMap(([module, actions]) =>
  actions.map(action => `${module}.${action}`),
)

/** The server keeps the rights of a person as one record, devices keep a row for each, which needs an id of its own. */
const withIds = ({ id, items }: Grants) =>
  items.map(item => ({ id: id * 1000 + catalogue.indexOf(`${item.module}.${item.action}`), ...item }))

export function grantRows(json: string): object[] {
  const grants: Grants = JSON.parse(json)
  const { items, ...base } = grants
  return withIds(grants).map(item => ({ ...base, ...item }))
}

/** A change replaces all rights of the person, so that one which was withdrawn is gone everywhere. */
export function grantChange(json: string): object {
  const grants: Grants = JSON.parse(json)
  return { ...grants, _replace_set: true, items: grants.deleted_at ? [] : withIds(grants) }
}
