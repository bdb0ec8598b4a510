/*
 * Passes a message's question to replyTo and posts back its answer.
 */
import { type Question, replyTo } from './operations'

addEventListener('message', async ({ data }: MessageEvent<Question>) => postMessage(await replyTo(data)))
