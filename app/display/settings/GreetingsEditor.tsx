/*
 * Lets staff choose, edit, add and remove the greetings that follow a sale. Changes to the list go
 * through commit, which applies them to the list patchPrefs hands in, merges the result and works
 * out the languages in use. The row in edit and the new greeting below it are two separate drafts
 * in local state, which reach the preferences by "Save" and "Add greeting". As long as one of them
 * holds text that is not stored, the editor counts as unsaved work.
 */
import { useState } from 'react'
import {
  GREETING_LANGS,
  type Greeting,
  MAX_CUSTOM_GREETINGS,
  MAX_GREETING_TEXT,
  mergeGreetings,
  newCustomGreetingId,
} from '../../../common/display/greetings'
import { Button } from '../../ui/controls/Button'
import { ChipGroup } from '../../ui/controls/Chip'
import { Choice } from '../../ui/controls/Choice'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { TextArea } from '../../ui/form/TextArea'
import { TextField } from '../../ui/form/TextField'
import { leavePage, useUnsavedWork } from '../../ui/layers/unsavedWork'
import type { DisplayChrome } from './useCustomerDisplayChrome'

/**
 * Has to name every language in GREETING_LANGS, as the filter, the language choice and the rows
 * take their labels from here.
 */
const LANGUAGE_NAMES = { en: 'English', si: 'Sinhala' }
const LANGUAGES = GREETING_LANGS.map(value => ({ value, label: LANGUAGE_NAMES[value] }))
/**
 * The two extra values share one field with the language codes, so no language may have the code
 * "all" or "custom".
 */
const FILTERS = [{ value: 'all', label: 'All' }, ...LANGUAGES, { value: 'custom', label: 'Custom' }]

type Lines = Pick<Greeting, 'text' | 'sub'>
/**
 * Shared as the start and the reset value of the draft, so it must not be changed in place.
 * LineFields hands back a new object at each change.
 */
const NO_LINES: Lines = { text: '', sub: '' }

export function GreetingsEditor({ prefs: { greetings }, patchPrefs }: DisplayChrome) {
  const [filter, setFilter] = useState('all')
  // The open row with its text as typed so far, or null when no row is open.
  const [edited, setEdited] = useState<Greeting | null>(null)
  const [draft, setDraft] = useState(NO_LINES)
  const [lang, setLang] = useState<Greeting['lang']>('en')
  // Looked up by id at each render, so the typed text is compared with what is stored now and not
  // with what stood there when the edit began. With no row open both sides below are undefined,
  // and nothing counts as edited.
  const before = edited && greetings.find(({ id }) => id === edited.id)
  const isEdited = edited?.text !== before?.text || edited?.sub !== before?.sub
  useUnsavedWork(isEdited || draft.text || draft.sub)
  // A custom greeting also has a language, so one in "si" shows under Sinhala as well as under
  // Custom.
  const shown = greetings.filter(
    one => filter === 'all' || (filter === 'custom' ? one.custom : one.lang === filter),
  )
  // Counted over the whole list and not just the rows shown, because a row's tick asks whether it
  // is the last one anywhere.
  const selected = greetings.filter(({ enabled }) => enabled).length
  const own = greetings.filter(({ custom }) => custom).length

  // Takes the change as a function, so it applies to the preferences at hand and not to the list
  // of the last render, which a change just before may have left behind.
  function commit(change: (list: Greeting[]) => Greeting[]) {
    patchPrefs(prefs => {
      const merged = mergeGreetings(change(prefs.greetings))
      // A language is in use while at least one enabled greeting has it: if the last enabled "si"
      // line is switched off and an "en" line stays on, the languages become ["en"]. They are
      // taken from the merged list, so the two fields of the patch agree.
      const isInUse = (lang: string) => merged.some(one => one.enabled && one.lang === lang)
      return { greetings: merged, greetingLangs: GREETING_LANGS.filter(isInUse) }
    })
  }
  // Goes by id, so a greeting that has left the list meanwhile is not brought back. The fields are
  // spread last and replace just what they name: { enabled: false } leaves the text alone.
  function update(these: readonly Greeting[], fields: Partial<Greeting>) {
    const ids = new Set(these.map(({ id }) => id))
    commit(list => list.map(one => (ids.has(one.id) ? { ...one, ...fields } : one)))
  }
  // Checks neither for blank text nor for the greatest number of custom greetings; the button that
  // calls it is disabled in those cases.
  function add() {
    const added = { ...draft, id: newCustomGreetingId(), lang, enabled: true, custom: true }
    // The id is made once, outside this function. If the function runs again on a list that
    // already has the greeting, the test keeps it from going in twice.
    commit(list => (list.some(({ id }) => id === added.id) ? list : [...list, added]))
    setDraft(NO_LINES)
  }
  // Asks only if the open row has changed text; a row that was opened and left as it was gives way
  // at once.
  function edit(greeting: Greeting) {
    // A new line that is being typed below stays.
    if (isEdited) leavePage(() => setEdited(greeting))
    else setEdited(greeting)
  }
  // Sends the two texts and not the whole draft, whose other fields date from the start of the
  // edit. If "Clear these" switched the greeting off meanwhile, saving doesn't switch it on again.
  function save(greeting: Greeting) {
    update([greeting], { text: greeting.text, sub: greeting.sub })
    setEdited(null)
  }

  // A function that returns elements, not a component, as its fields would otherwise mount again
  // at each key and lose the focus. Typing changes the draft, and "Cancel" just drops it.
  const drawEdited = (greeting: Greeting) => (
    <div className="grid flex-1 gap-2 py-2">
      <LineFields lines={greeting} onChange={lines => setEdited({ ...greeting, ...lines })} />
      <div className="flex justify-end gap-2">
        <Button variant="ghost" onClick={() => setEdited(null)}>
          Cancel
        </Button>
        <Button variant="primary" disabled={!greeting.text.trim()} onClick={() => save(greeting)}>
          Save
        </Button>
      </div>
    </div>
  )
  // The last selected greeting keeps its tick: with selected at 1, switching it off fails the test
  // in onChange and no update is sent. Editing is open to built-in greetings too, while removing
  // is for custom ones.
  const drawRow = (greeting: Greeting) => (
    <>
      <div className="min-w-0 flex-1 [overflow-wrap:anywhere]">
        <ToggleRow
          as="check"
          checked={greeting.enabled}
          label={<b lang={greeting.lang}>{greeting.text}</b>}
          help={
            <>
              {greeting.custom ? 'Custom' : LANGUAGE_NAMES[greeting.lang]} <i>{greeting.sub}</i>
            </>
          }
          onChange={enabled => (enabled || selected > 1) && update([greeting], { enabled })}
        />
      </div>
      <Button variant="ghost" size="sm" aria-label="Edit greeting" onClick={() => edit(greeting)}>
        Edit
      </Button>
      {greeting.custom && (
        <IconButton
          name="Remove greeting"
          icon={close}
          size="sm"
          onClick={() => commit(list => list.filter(({ id }) => id !== greeting.id))}
        />
      )}
    </>
  )

  // "Select these" and "Clear these" work on the rows that the filter shows and leave the others
  // as they are. The help text is a string in braces because JSX would read a bare {name} as code.
  return (
    <>
      <div>
        <p className="font-semibold">Greetings — pick one or several</p>
        <p className="text-muted text-sm">
          {
            'Selected greetings rotate at random after a sale. Edit any line, or add your own. Use {name} for the customer name.'
          }
        </p>
      </div>
      <div className="flex flex-wrap items-center gap-2">
        <ChipGroup label="Greetings shown" options={FILTERS} value={filter} onChange={setFilter} />
        <span className="ml-auto text-muted text-sm">{selected} selected</span>
        <Button variant="quiet" size="sm" onClick={() => update(shown, { enabled: true })}>
          Select these
        </Button>
        <Button variant="quiet" size="sm" onClick={() => update(shown, { enabled: false })}>
          Clear these
        </Button>
      </div>
      <ul className="relative max-h-80 divide-y divide-line overflow-y-auto rounded-control border border-line px-3">
        {shown.map(greeting => (
          <li key={greeting.id} className="flex items-center gap-1 py-1">
            {edited?.id === greeting.id ? drawEdited(edited) : drawRow(greeting)}
          </li>
        ))}
        {shown.length === 0 && (
          <li className="py-4 text-center text-muted">No greetings in this list yet.</li>
        )}
      </ul>
      <p className="font-semibold">Add a custom greeting</p>
      <Choice label="Language" as="segments" options={LANGUAGES} value={lang} onChange={setLang} />
      <LineFields lines={draft} onChange={setDraft} />
      <div className="flex items-center justify-between gap-2">
        <span className="text-muted text-sm">
          {own} / {MAX_CUSTOM_GREETINGS} custom greetings
        </span>
        <Button variant="quiet" disabled={!draft.text.trim() || own >= MAX_CUSTOM_GREETINGS} onClick={add}>
          Add greeting
        </Button>
      </div>
    </>
  )
}

/**
 * Serves both the row in edit and the new greeting, and keeps no state. Each change hands back
 * both lines, so typing in one doesn't lose the other when the caller replaces its draft.
 */
function LineFields({ lines: { text, sub }, onChange }: { lines: Lines; onChange: (lines: Lines) => void }) {
  return (
    <>
      <TextArea
        label="Greeting"
        placeholder="Thank you, {name}! Come again soon."
        rows={2}
        maxLength={MAX_GREETING_TEXT}
        value={text}
        onChange={text => onChange({ text, sub })}
      />
      <TextField
        label="Second line"
        placeholder="Optional second line"
        maxLength={MAX_GREETING_TEXT}
        value={sub}
        onChange={sub => onChange({ text, sub })}
      />
    </>
  )
}
