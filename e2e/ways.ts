import type { Page } from 'playwright-core'
import { keyed } from './app.ts'

/** What a player taps to come to a page: a tab, and what stands on the pages between. */
const ways = {
  '/home': 'tab.home',
  '/play': 'tab.play',
  '/learn': 'tab.learn',
  '/puzzle-path': 'tab.puzzle-path',
  '/more': 'tab.more',
  '/coach/play': 'tab.play play.coach_game',
  '/ai/training': 'tab.play play.training',
  '/joseki': 'tab.learn learn.joseki',
  '/gold': 'tab.home home.gold',
  '/game-records': 'tab.home home.open_records',
  '/ladder': 'tab.home home.open_ladder',
  '/review/queue': 'tab.home home.open_review',
  '/problems/daily': 'tab.home home.open_problems',
  '/problems': 'tab.more more.problem_bank',
  '/problems/set': 'tab.more more.problem_bank problems.way.problems.set',
  '/challenge/stages': 'tab.more more.problem_bank problems.way.challenge hub.challenge.stages',
  '/challenge/blitz': 'tab.more more.problem_bank problems.way.challenge hub.challenge.blitz',
  '/spectate': 'tab.more more.watch',
  '/achievements': 'tab.more more.medals',
  '/titles': 'tab.more more.titles',
  '/rating': 'tab.more more.my_rating',
  '/assessment/ai': 'tab.more more.rank_assessment',
  '/invite': 'tab.more more.invite',
  '/groups': 'tab.more more.groups',
  '/settings/social': 'tab.more more.social',
  '/settings/edit-profile': 'tab.more more.edit_profile',
  '/settings/devices': 'tab.more more.login_devices',
  '/settings/change-password': 'tab.more more.change_password',
  '/settings/delete-account': 'tab.more more.delete_account',
  '/settings/preferences': 'tab.more more.settings',
  '/settings/ai-resources': 'tab.more more.settings settings.ai_resources',
  '/settings/report-error': 'tab.more more.report_error',
}

type Reachable = keyof typeof ways

export const isReachable = (path: string): path is Reachable => path in ways

/** Goes to a page as players do: back to the tabs, and on from there. */
export async function reach(page: Page, path: Reachable) {
  const [name, ...rows] = ways[path].split(' ')
  // While a page comes, the tabs under it are still seen.
  const tab = keyed(page, name!).and(page.locator(':not([inert] *)'))
  const back = keyed(page, 'app_bar.back')
  for (;;) {
    await tab.or(back).first().waitFor()
    if (await tab.isVisible()) break
    await back.tap()
  }
  await tab.tap()
  for (const row of rows) await keyed(page, row).tap()
  await page.locator(`[data-page="${path}"]:visible`).last().waitFor()
}
