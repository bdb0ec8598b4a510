/*
 * Lets the user call a Graph API path by hand and see the raw answer. A quick path only fills the
 * two text fields; nothing is requested until the button is pressed, which sends whatever the
 * fields hold then. The call goes through the app's own `test/graph` route, with path and fields
 * as its query.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'
import { Icon } from '../../../ui/controls/Icon'
import { play } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'
import { metaPath } from '../metaService'
import { Buttons, Hint, Section, Warning } from '../parts'
import { type Lab, RawJsonViewer, useLabCall } from './labParts'

/**
 * Each row holds a label, the status field with the id to start from, the edge below that id, and
 * the fields to ask for. A null in second place means the path starts at `me`.
 */
const GRAPH_QUICK_PATHS = [
  ['My Accounts', null, 'accounts', 'id,name,category'],
  ['Page Posts', 'page_id', 'posts', 'id,message,created_time,full_picture'],
  ['IG Media', 'instagram_business_account_id', 'media', 'id,caption,media_type,thumbnail_url,timestamp'],
  ['WA Templates', 'waba_id', 'message_templates', 'name,status,language'],
  ['Catalog Items', 'catalog_id', 'products', 'id,name,price,currency,image_url'],
  ['Phone Numbers', 'waba_id', 'phone_numbers', 'id,display_phone_number,verified_name,status'],
] as const

export function ExplorerTab({ businessId, status }: Lab) {
  // Same path and fields as the first quick path, so its chip is lit from the start.
  const [asked, setAsked] = useState({ path: 'me/accounts', fields: 'id,name,category' })
  const { result, isBusy, call } = useLabCall<object>()
  // Blank or all-space fields become null, while a blank path stays an empty string and disables
  // the call button.
  const query = { business_id: businessId, path: asked.path.trim(), fields: asked.fields.trim() || null }
  return (
    <Section title="Graph API Explorer">
      <Hint>Call any Meta Graph API endpoint using your stored tokens.</Hint>
      <Buttons>
        <Hint>Quick paths</Hint>
        {GRAPH_QUICK_PATHS.map(([label, asset, edge, fields]) => {
          // An id that the status lacks hides the chip, as its path could not be built.
          const id = asset ? status[asset] : 'me'
          // With a `page_id` of 123, `Page Posts` gives `123/posts`. Editing the path by hand
          // unlights the chip, since it is compared with this exact text.
          const path = `${id}/${edge}`
          return (
            id && (
              <Chip key={label} on={asked.path === path} onClick={() => setAsked({ path, fields })}>
                {label}
              </Chip>
            )
          )
        })}
      </Buttons>
      <TextField
        label="API Path"
        help="graph.facebook.com/v21.0/"
        placeholder="me/accounts"
        value={asked.path}
        onChange={path => setAsked({ ...asked, path })}
      />
      <TextField
        label="Fields (optional)"
        placeholder="id,name,picture"
        value={asked.fields}
        onChange={fields => setAsked({ ...asked, fields })}
      />
      <Buttons>
        <Button
          busy={isBusy}
          disabled={!status.connected || !query.path}
          onClick={() => call(metaPath('test/graph', query))}
        >
          <Icon of={play} /> {isBusy ? 'Calling…' : 'Call API'}
        </Button>
      </Buttons>
      <Warning>{!status.connected && 'Not connected — reconnect from Status tab.'}</Warning>
      <Message isFault>{result?.detail}</Message>
      <RawJsonViewer result={result} isTall />
    </Section>
  )
}
