// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { appLocalizationsForLocale } from '#core/l10n/locale.ts'
import type { Problem } from '#core/problems/problem.ts'
import { loadOverlays } from '#ui/kit/overlay/late-view.tsx'
import { NavigationScope } from '#ui/navigation.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import { ProblemMenu } from './report-sheet.tsx'
import { type ProblemService, problemServiceProvider } from './service.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('a report is about the problem that it was opened for, and nothing of it is left for the next one', async () => {
  await loadOverlays()
  const submitProblemQuestion = vi.fn(async () => {
    throw new Error('No network')
  })
  const problems = { submitProblemQuestion } as unknown as ProblemService
  const container = new Container().set(problemServiceProvider, problems)
  const texts = await appLocalizationsForLocale('en')
  const page = createRoot(document.body.appendChild(document.createElement('div')))
  const show = (id: string) =>
    act(async () =>
      page.render(
        <Services value={container}>
          <NavigationScope value={{ push() {}, go() {}, back() {} }}>
            <LanguageScope value={{ locale: 'en', texts }}>
              <ProblemMenu problem={{ id } as Problem} source="PRACTICE" />
            </LanguageScope>
          </NavigationScope>
        </Services>,
      ),
    )
  const keyed = (key: string) => document.querySelector<HTMLElement>(`[data-key="${key}"]`)!
  const tap = (key: string) => act(async () => keyed(key).click())
  const report = async () => {
    await tap('problem.actions')
    await tap('problem.report')
    await tap('problem.report.submit')
  }
  await show('first')
  await report()
  await tap('problem.report.type.OTHER')
  await show('second')
  await tap('problem.report.submit')
  await report()
  expect(submitProblemQuestion.mock.calls).toMatchObject([
    [{ problem: 'first', type: 'WRONG_ANSWER' }],
    [{ problem: 'first', type: 'OTHER' }],
    [{ problem: 'second', type: 'WRONG_ANSWER' }],
  ])
})
