/*
 * Resolves the account and supplier names of a sheet to saved records, and makes the records that
 * are still lacking. `nameFinder` works on lists loaded beforehand and hands out one shared
 * `Named` per name, whose id is null while its record has yet to be made. `createNamed` later
 * fills that id in place, so every row holding the object sees it without another lookup.
 */
import {
  exactMatches,
  type NameKind,
  type SavedName,
  type SavedNames,
} from '../../../../common/console/sheetImports'
import type { Queries } from '../../../database/database'
import { EFFECTS } from '../../../records/effects'
import type { NewRow, RecordWriter } from '../../../records/write'
import type { Destination } from '../destination'

/** What a row names: a saved record, or one that the import makes. */
export class Named {
  /**
   * `id` stays writable because `createNamed` sets it after the rows have already taken hold of
   * this object.
   */
  constructor(
    readonly kind: NameKind,
    readonly name: string,
    public id: number | null,
  ) {}
}

/**
 * An account without a branch counts for the asked branch as well; suppliers belong to the whole
 * business, so no branch narrows them.
 */
export async function loadSavedNames(queries: Queries, place: Destination): Promise<SavedNames> {
  const accounts = await queries.query<SavedName>(
    `select id, coalesce(data->>'account_name', '') as name from accounts
      where business_id = $1 and coalesce(branch_id, $2) = $2 and deleted_at is null order by name, id`,
    [place.business_id, place.branch_id],
  )
  const suppliers = await queries.query<SavedName>(
    `select id, coalesce(data->>'supplier_name', '') as name from suppliers
      where business_id = $1 and deleted_at is null order by name, id`,
    [place.business_id],
  )
  return { accounts, suppliers }
}

/** Finds what a name of the sheet means. A text in its place says what is wrong, to follow the field's label. */
export function nameFinder(
  kind: NameKind,
  saved: SavedName[],
  choices: Map<string, string>,
  mayCreate: boolean,
) {
  // A chosen id goes before any comparison of names. The choice 'create' still tries the saved
  // names first, so a name that is already saved is reused and not made twice.
  function find(name: string, choice: string): Named | string {
    if (choice && choice !== 'create') {
      const chosen = saved.find(({ id }) => String(id) === choice)
      return chosen ? new Named(kind, chosen.name, chosen.id) : 'was chosen, but is not saved in this branch.'
    }
    const [match, another] = exactMatches(saved, name)
    if (another) return 'has the name of several saved ones. Choose one of them in the list of names.'
    if (match) return new Named(kind, match.name, match.id)
    // The length matters only for a name about to be made, so this stands after the matches.
    if (name.length > 255) return 'is longer than 255 characters.'
    return choice || mayCreate
      ? new Named(kind, name, null)
      : 'is not saved. Choose one in the list of names.'
  }
  const found = new Map<string, Named | string>()
  // Answers are kept by name, refusals too, so equal names share one object. A blank name goes
  // past the map, because `idIfBlank` may differ from call to call.
  return (name: string, idIfBlank = ''): Named | string | null => {
    if (!name) return idIfBlank ? find('', idIfBlank) : null
    const named = found.get(name) ?? find(name, choices.get(name) ?? '')
    found.set(name, named)
    return named
  }
}

const NEW_FIELDS = {
  accounts: (account_name: string) => ({
    account_name,
    account_type: 'Asset',
    opening_balance: 0,
    status: 'active',
  }),
  suppliers: (supplier_name: string) => ({ supplier_name, is_active: true }),
}

/** Gives an id to each of these. They are looked for again: a second import of the same file may have made them. */
export async function createNamed(
  records: RecordWriter,
  base: Destination & { created_by: number },
  kind: NameKind,
  wanted: Named[],
): Promise<number> {
  const missing = wanted.filter(named => named.kind === kind && named.id === null)
  if (missing.length === 0) return 0
  const saved = (await loadSavedNames(records, base))[kind]
  for (const named of missing) named.id = exactMatches(saved, named.name)[0]?.id ?? null
  const fresh = missing.filter(named => named.id === null)
  const rows = fresh.map(({ name }): NewRow => ({ kind, ...base, ...NEW_FIELDS[kind](name) }))
  const created = (await EFFECTS[kind]?.create?.(records, rows)) ?? []
  // Ids are paired by position: this relies on `create` answering in the order of `rows`.
  for (const [index, named] of fresh.entries()) named.id = created[index]?.id ?? null
  return created.length
}
