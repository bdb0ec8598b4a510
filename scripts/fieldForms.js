/*
 * Asks the TypeScript checker which fields each kind of record declares, and turns the answer into
 * the source text of FIELD_FORMS. Every field becomes its name and a few letters for the types it
 * may hold. Run as a command, this writes the text to FORMS_FILE; imported, it writes nothing, so
 * the file on disk can be compared with a fresh result.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { API, isUnionType, SymbolFlags, TypeFlags } from 'typescript/sync'

const path = relative => fileURLToPath(new URL(`../${relative}`, import.meta.url))
export const FORMS_FILE = path('common/records/fieldForms.ts')

/** What the declarations in `common/records/fields` say of each field, for code that meets records from outside. */
export function writeForms() {
  const api = new API({ cwd: path('.') })
  try {
    const snapshot = api.createSnapshot({ openProjects: [path('server/tsconfig.json')] })
    const { checker } = snapshot.getProjects()[0]
    // The name is looked up from the start of that file, so it also finds declarations that are
    // not exported.
    const declared = (file, name) => {
      const place = { document: path(`common/records/fields/${file}.ts`), position: 0 }
      return checker.getDeclaredTypeOfSymbol(checker.resolveName(name, SymbolFlags.Type, place))
    }
    const fieldsOf = type =>
      checker.getPropertiesOfType(type).map(field => [field.name, checker.getTypeOfSymbol(field)])

    // The letters are t for text, n for number, y for boolean, l for a list and s for a structure.
    // `string | null` gives t, because null adds nothing.
    function formOf(type) {
      const letters = (isUnionType(type) ? type.getTypes() : [type]).map(part => {
        if (part.flags & TypeFlags.StringLike) return 't'
        if (part.flags & TypeFlags.NumberLike) return 'n'
        if (part.flags & TypeFlags.BooleanLike) return 'y'
        if (part.flags & TypeFlags.Unknown) return 'nty'
        if (part.flags & (TypeFlags.Null | TypeFlags.Undefined)) return ''
        return checker.isArrayLikeType(part) ? 'l' : 's'
      })
      // Joining first splits nty into single letters, so that duplicates go and the order is
      // fixed: `string | number | string[]` gives lnt.
      return [...new Set(letters.join(''))].sort().join('')
    }

    const kinds = [
      ['carried', declared('stored', 'Carried')],
      ['products', declared('products', 'ProductFields')],
      ...fieldsOf(declared('kindFields', 'KindFields')),
    ]
    /** What a field holds in turn: the entries of a list, or a structure. */
    const heldIn = type =>
      (isUnionType(type) ? type.getTypes() : [type])
        .map(part => (checker.isArrayLikeType(part) ? part.getNumberIndexType() : part))
        .find(part => part?.flags & TypeFlags.Object && fieldsOf(part).length > 0)
    // Goes one level down: a field that holds structures gets an entry of its own, named
    // kind.field, but their fields are not followed further.
    const held = kinds.flatMap(([kind, type]) =>
      fieldsOf(type).flatMap(([name, of]) => (heldIn(of) ? [[`${kind}.${name}`, heldIn(of)]] : [])),
    )
    const lines = [...kinds, ...held].map(([kind, type]) => {
      const fields = fieldsOf(type).map(([name, of]) => `${name}:${formOf(of)}`)
      return `  ${kind.includes('.') ? `'${kind}'` : kind}:\n    '${fields.sort().join(' ')}',\n`
    })
    return `// Written by scripts/fieldForms.js from the declarations in fields/. Run it after a change there.\n// biome-ignore format: one to a line\nexport const FIELD_FORMS = {\n${lines.sort().join('')}}\n`
  } finally {
    // Also closed when a declaration cannot be read.
    api.close()
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) writeFileSync(FORMS_FILE, writeForms())
export const readForms = () => readFileSync(FORMS_FILE, 'utf8')
