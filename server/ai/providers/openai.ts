/*
 * Reads through OpenAI's chat completions and paints through its image edits. Reading sends JSON
 * with the pictures as data URLs, painting a form with the picture as a file; the two endpoints
 * also name their token counts differently.
 */
import { z } from 'zod'
import { type Paint, post, type Read } from './port'

/**
 * The content may be null; `read` turns that into empty text.
 */
const completion = z.object({
  choices: z.array(z.object({ message: z.object({ content: z.string().nullish() }) })),
  usage: z.object({ prompt_tokens: z.number(), completion_tokens: z.number() }).partial().nullish(),
})

const edit = z.object({
  data: z.array(z.object({ b64_json: z.string().optional() })),
  usage: z.object({ input_tokens: z.number(), output_tokens: z.number() }).partial().nullish(),
})

const read: Read = async question => {
  const { key, model, prompt, pictures } = question
  const content = [
    ...pictures.map(({ type, data }) => ({
      type: 'image_url',
      image_url: { url: `data:${type};base64,${data}` },
    })),
    { type: 'text', text: prompt },
  ]
  const headers = { authorization: `Bearer ${key}` }
  const body = { model, messages: [{ role: 'user', content }] }
  const { choices, usage } = await post(question, '/v1/chat/completions', { headers, body }, completion)
  return {
    text: choices[0]?.message.content ?? '',
    used: { input: usage?.prompt_tokens, output: usage?.completion_tokens },
  }
}

const paint: Paint = async question => {
  const { key, model, prompt, pictures } = question
  const body = new FormData()
  for (const [name, value] of Object.entries({ model, prompt, size: '1024x1024', quality: 'medium' }))
    body.set(name, value)
  // The base64 is turned back into bytes for the upload, and the type serves as file name:
  // image/png becomes image.png.
  for (const { type, data } of pictures)
    body.set('image', new Blob([Buffer.from(data, 'base64')], { type }), type.replace('/', '.'))
  // No content type is set: for a form `post` leaves it to `fetch`, which adds the boundary
  // between the fields.
  const headers = { authorization: `Bearer ${key}` }
  const { data, usage } = await post(question, '/v1/images/edits', { headers, body }, edit)
  return { data: data[0]?.b64_json, used: { input: usage?.input_tokens, output: usage?.output_tokens } }
}

export const openai = { read, paint }
