import type { Grants } from '../../../common/kinds'
import { PERMISSIONS } from '../../../common/permissions'

const catalogue = Object.entries(PERMISSIONS).flatMap(([module, actions]) =>
  actions.map(action => `${module}.${action}`),
)

/** The server keeps the rights of a person as one record, devices keep a row for each, which needs an id of its own. */
export function grantRows(json: string) {
  const { items, ...set }: Grants = JSON.parse(json)
  return items.map(({ module, action, is_granted }) => ({
    ...set,
    id: set.id * 1000 + catalogue.indexOf(`${module}.${action}`),
    module,
    action,
    is_granted,
  }))
}

/** A change replaces all rights of the person, so that one which was withdrawn is gone everywhere. */
export function grantChange(json: string): string {
  const set: Grants = JSON.parse(json)
  return JSON.stringify({ ...set, _replace_set: true, items: set.deleted_at ? [] : grantRows(json) })
}
