/*
 * A Fastify plugin that takes the app and registers nothing.
 */
import type { FastifyInstance } from 'fastify'

export async function applicationFiles(_app: FastifyInstance): Promise<void> {}
