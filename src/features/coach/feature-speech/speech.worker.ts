import { SpeechDesk } from './speech-desk.ts'
import type { DeskAnswer, DeskOrder } from './speech-worker.ts'

const desk = new SpeechDesk()

self.onmessage = ({ data: { id, task, given } }: MessageEvent<DeskOrder>) => {
  const reply = (answer: DeskAnswer) => self.postMessage(answer)
  try {
    reply({ id, result: desk[task](given as never) })
  } catch (error) {
    reply({ id, failure: `${error}` })
  }
}
