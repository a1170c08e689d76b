import { expect, it } from 'vitest'
import { GroupPost } from './group-forms.ts'

it('keeps what is written while the last post is still on its way', async () => {
  let arrive = () => {}
  const publishNews = () =>
    new Promise<void>((done) => {
      arrive = done
    })
  const post = new GroupPost('7', { publishNews }, { show() {} })
  post.setText('Who plays tonight?')
  const isSent = post.submit()
  post.setText('See you on Friday')
  arrive()
  await isSent
  expect(post.text).toBe('See you on Friday')
})
