/*
 * Runs one named job in a worker thread and posts each piece the job tells, then a last message
 * with its value or the error's text.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { bytesIn } from './bytesIn.ts'
import { JOBS } from './jobs.ts'
import type { Ask, Reply } from './runJob.ts'

/** One question, one answer, and the thread ends. */
const { job, input } = workerData as Ask
/**
 * Pieces and errors go out with an empty transfer list, so they are cloned.
 */
const answer = (reply: Reply) => parentPort?.postMessage(reply, 'value' in reply ? bytesIn(reply.value) : [])

try {
  const work = JOBS[job] as (input: unknown, tell: (piece: unknown) => void) => unknown
  answer({ value: await work(input, (piece) => answer({ piece })) })
} catch (error) {
  answer({ error: messageOf(error) })
}
