/*
 * Publishes a small test post to the linked Facebook Page, Instagram, or both, and reports the
 * outcome for each target. The form checks the input before anything is sent and raises a refusal,
 * which shows as the form's fault. A sent post can succeed on one target and fail on the other, so
 * the outcomes are kept by target and shown apart from that fault.
 */
import { useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import {
  CHANNEL_NAMES,
  type MetaPublishResult,
  type MetaStatus,
  POST_TARGETS,
} from '../../../../common/social/answers'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { publishToFacebookInstagram } from '../metaService'
import { Buttons, Hint, Section, Warning } from '../parts'

/**
 * Replaces any reason that names one of these two Facebook permissions, in upper or lower case,
 * with advice the user can follow. Other reasons pass unchanged. It serves both the form's fault
 * and the outcome of a single target.
 */
const explained = (reason: string) =>
  /pages_read_engagement|pages_manage_posts/i.test(reason)
    ? 'Facebook blocked the post. The Page needs posting permission. Use Change Facebook login after that permission is added on the Tavro Shop app.'
    : reason

export function TrialPost({ businessId, status }: { businessId: number; status?: MetaStatus }) {
  const [result, setResult] = useState<MetaPublishResult>({})
  const form = useForm({
    initial: {
      caption: 'Hello from Tavro. This is a test post.',
      image: '',
      facebook: true,
      instagram: false,
    },
    failure: 'The post was not published',
    async save({ caption, image, ...ticks }) {
      // Cleared before the checks, so a refused attempt does not stand beside the outcome of an
      // earlier post.
      setResult({})
      // ticks holds the two toggles left after caption and image are taken out. Its keys must
      // match the names in POST_TARGETS; with only facebook on, targets holds just that one.
      const targets = POST_TARGETS.filter(target => ticks[target])
      if (targets.length === 0) throw new Refusal('Choose Facebook or Instagram.')
      // Spaces alone do not count as a link. This check comes before the one for an empty post, so
      // Instagram without an image gets the more exact message even when the caption is empty too.
      if (ticks.instagram && !image.trim())
        throw new Refusal(
          'Instagram needs a public image link. A text post can go to the Facebook Page only.',
        )
      // Either part is enough: a caption alone makes a text post, and an image may go without a
      // caption.
      if (!caption.trim() && !image.trim()) throw new Refusal('Write the post first.')
      const post = { business_id: businessId, caption, image_urls: [image.trim()], targets }
      setResult(await publishToFacebookInstagram(post))
    },
  })
  return (
    <Section title="Try a post on your Page">
      <Hint>
        This publishes on the linked Facebook Page{status?.page_name && ` (${status.page_name})`}. Leave the
        image empty for a text post.
      </Hint>
      <TextArea label="Caption" {...form.field('caption')} />
      <TextField
        label="Image link (optional, must be a public https address)"
        placeholder="https://"
        {...form.field('image')}
      />
      <div>
        <ToggleRow label="Facebook Page" {...form.toggle('facebook')} />
        <ToggleRow
          label="Instagram"
          disabled={!status?.instagram_business_account_id}
          {...form.toggle('instagram')}
        />
      </div>
      <Message isFault>{explained(form.fault)}</Message>
      {POST_TARGETS.map(target => {
        // Undefined for a target that was not posted to, and then the warning gets no content. A
        // failed outcome without a reason reads "not posted" after the channel name.
        const outcome = result[target]
        return outcome?.ok ? (
          <Message
            key={target}
          >{`Posted to ${CHANNEL_NAMES[target]}. Post id ${outcome.id || 'saved'}.`}</Message>
        ) : (
          <Warning key={target}>
            {outcome && `${CHANNEL_NAMES[target]}: ${explained(outcome.error || 'not posted')}`}
          </Warning>
        )
      })}
      <Buttons>
        <Button busy={form.isBusy} disabled={!status?.connected} onClick={form.submit}>
          {form.isBusy ? 'Posting…' : 'Post to my Page'}
        </Button>
      </Buttons>
    </Section>
  )
}
