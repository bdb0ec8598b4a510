/*
 * Reads and paints with Gemini through one shared call, `generate`. The two differ in the kinds of
 * answer they request and in which parts they pick out.
 */
import { z } from 'zod'
import { type Paint, post, type Question, type Read } from './port'

/**
 * A part may carry text or a picture, so neither is required.
 */
const part = z.object({ text: z.string(), inlineData: z.object({ data: z.string() }) }).partial()

/** What it declines to do comes back without candidates, or without their content. */
const generated = z
  .object({
    candidates: z.array(z.object({ content: z.object({ parts: z.array(part).optional() }).optional() })),
    usageMetadata: z.object({ promptTokenCount: z.number(), candidatesTokenCount: z.number() }).partial(),
  })
  .partial()

async function generate(question: Question, responseModalities: string[]) {
  const { key, model, prompt, pictures } = question
  const parts = [
    ...pictures.map(({ type, data }) => ({ inlineData: { mimeType: type, data } })),
    { text: prompt },
  ]
  const { candidates, usageMetadata } = await post(
    question,
    `/v1beta/models/${model}:generateContent`,
    {
      headers: { 'x-goog-api-key': key },
      body: { contents: [{ parts }], generationConfig: { responseModalities } },
    },
    generated,
  )
  // A declined question gives no parts: `read` then returns empty text and `paint` undefined data,
  // not an error of their own.
  return {
    parts: candidates?.[0]?.content?.parts ?? [],
    used: { input: usageMetadata?.promptTokenCount, output: usageMetadata?.candidatesTokenCount },
  }
}

const read: Read = async question => {
  const { parts, used } = await generate(question, ['TEXT'])
  return { text: parts.map(one => one.text).join(''), used }
}

const paint: Paint = async question => {
  const { parts, used } = await generate(question, ['TEXT', 'IMAGE'])
  // Words may come before the picture, so the first part with data is taken, wherever it stands.
  return { data: parts.find(one => one.inlineData)?.inlineData?.data, used }
}

export const gemini = { read, paint }
