/*
 * Puts a question to Claude's messages endpoint, pictures before the prompt, and maps the answer
 * to the common `Read` form.
 */
import { z } from 'zod'
import { post, type Read } from './port'

const message = z.object({
  content: z.array(z.object({ text: z.string().optional() })),
  usage: z.object({ input_tokens: z.number(), output_tokens: z.number() }).partial().optional(),
})

const read: Read = async question => {
  const { key, model, prompt, pictures } = question
  const content = [
    ...pictures.map(({ type, data }) => ({
      type: 'image',
      source: { type: 'base64', media_type: type, data },
    })),
    { type: 'text', text: prompt },
  ]
  const headers = { 'x-api-key': key, 'anthropic-version': '2023-06-01' }
  // `max_tokens` caps the answer: a longer one is cut off, which can leave its JSON incomplete.
  const body = { model, max_tokens: 1024, messages: [{ role: 'user', content }] }
  const answer = await post(question, '/v1/messages', { headers, body }, message)
  // `join` turns parts without text into nothing.
  return {
    text: answer.content.map(part => part.text).join(''),
    used: { input: answer.usage?.input_tokens, output: answer.usage?.output_tokens },
  }
}

export const claude = { read }
