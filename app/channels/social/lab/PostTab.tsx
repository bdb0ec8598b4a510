/*
 * Sends a single test post, an image with text, to a Facebook Page or an Instagram account,
 * whichever target the parent passes in. That target selects the wording, the status fields that
 * prove a connection and the id read from the answer. Pressing the button turns the typed values
 * into a query; the call from useLabCall stores the answer, which feeds both the closing message
 * and the raw JSON.
 */
import { useState } from 'react'
import { CHANNEL_NAMES, type PostTarget } from '../../../../common/social/answers'
import { Button } from '../../../ui/controls/Button'
import { Dot } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { metaPath } from '../metaService'
import { Buttons, Hint, Section, Warning } from '../parts'
import { ImageField, type Lab, RawJsonViewer, tell, useLabCall } from './labParts'

/**
 * Keyed by the values of PostTarget, because the component looks its texts up with WORDS[target];
 * a further target needs an entry here.
 */
const WORDS = {
  facebook: {
    title: 'Facebook Page Post',
    none: 'No Facebook Page connected',
    warning: 'Facebook Page not connected — go to Status tab and reconnect.',
    imageHelp: 'Must be a public https:// URL. Facebook will download this image.',
    button: 'Post to Facebook Page',
  },
  instagram: {
    title: 'Instagram Business Post',
    none: 'No Instagram Business account connected',
    warning:
      'Instagram Business not connected. Add instagram_basic + instagram_content_publish in your Meta app, then reconnect from the Status tab.',
    imageHelp: 'Square or portrait image (1:1 or 4:5). Must be public https://.',
    button: 'Post to Instagram',
  },
}

export function PostTab({ businessId, status, target }: Lab & { target: PostTarget }) {
  const [caption, setCaption] = useState('')
  const [hashtags, setHashtags] = useState('')
  const [image, setImage] = useState('')
  const { result, isBusy, call } = useLabCall<{
    ok: boolean
    facebook: { post_id: string }
    instagram: { media_id: string }
  }>()
  const words = WORDS[target]
  const isFacebook = target === 'facebook'
  // Doubles as the connected flag. Without an account id it is falsy, which changes the dot,
  // brings up the warning and disables the whole fieldset.
  const account = isFacebook
    ? status.page_id && `Posting to: ${status.page_name}`
    : status.instagram_business_account_id && `Account ID: ${status.instagram_business_account_id}`
  // Built on each render, even before an answer exists, hence the optional chaining. It is shown
  // only once result.ok is true.
  const madeId = isFacebook
    ? `Post ID: ${result?.facebook?.post_id}`
    : `Media ID: ${result?.instagram?.media_id}`

  function post() {
    // Empty parts drop out before joining: "New case" and "#sale" end up with a blank line between
    // them, while a caption alone gets no trailing break.
    const text = [caption, hashtags].filter(Boolean).join('\n\n')
    const path = metaPath('test/post', {
      business_id: businessId,
      caption: text,
      image_url: image,
      targets: target,
    })
    // A failed request also reaches this callback, as an answer that has detail but no ok, so one
    // function covers both outcomes.
    void call(path, { method: 'POST' }, ({ ok, detail }) =>
      ok ? tell(`✓ Posted to ${CHANNEL_NAMES[target]}!`, 'success') : tell(detail || 'Post failed'),
    )
  }
  return (
    <Section title={words.title} headerExtra={<Dot tone={account ? 'good' : undefined} />}>
      <Hint>{account || words.none}</Hint>
      <Warning>{!account && words.warning}</Warning>
      <fieldset disabled={!account} className="grid min-w-0 gap-3">
        {isFacebook && (
          <TextArea
            label="Caption / Post text"
            rows={4}
            placeholder="Write something about your product or promotion…"
            value={caption}
            onChange={setCaption}
          />
        )}
        <ImageField help={words.imageHelp} value={image} onChange={setImage} />
        {!isFacebook && (
          <>
            <TextArea
              label="Caption"
              placeholder="Describe your product or promotion…"
              value={caption}
              onChange={setCaption}
            />
            <TextField
              label="Hashtags"
              placeholder="#tavro #product #sale"
              value={hashtags}
              onChange={setHashtags}
            />
          </>
        )}
        <Buttons>
          <Button busy={isBusy} disabled={!image.trim()} onClick={post}>
            {isBusy ? 'Posting…' : words.button}
          </Button>
        </Buttons>
      </fieldset>
      <Message isFault={!result?.ok}>
        {result && (result.ok ? `✓ Post published! ${madeId}` : `✗ ${result.detail}`)}
      </Message>
      <RawJsonViewer result={result} />
    </Section>
  )
}
