import { reaction, when } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { newestNewMedalCategory } from '#features/ranks/medals/medal.ts'
import { medalsProvider } from '#features/ranks/medals/medals.ts'
import type { TitleItem } from '#features/ranks/titles/title.ts'
import { TitleAwardDialog } from '#features/ranks/titles/title-award-dialog.tsx'
import { titlesServiceProvider } from '#features/ranks/titles/titles-service.ts'
import { useAnswer } from '#ui/answer.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { routerProvider } from '../routes/router.ts'

/** Tells of new medals and titles, each once, and only on the home page: never in the middle of something. */
export const Awards = observer(function Awards() {
  const { pages } = useService(routerProvider)
  const { viewer } = useService(sessionControllerProvider)
  /** Undefined until it is known whether there are new ones: they come first. */
  const [tellsTitles, setTellsTitles] = useState<boolean>()
  const isHome = pages.top.path === '/home'
  useMedalNews(isHome && (!viewer || tellsTitles === false))
  return viewer ? (
    <TitleNews key={viewer.id} isHome={isHome} isOpen={tellsTitles} onOpenChange={setTellsTitles} />
  ) : null
})

function useMedalNews(isFree: boolean) {
  const session = useService(sessionControllerProvider)
  const { pages } = useService(routerProvider)
  const medals = useService(medalsProvider)
  const snackBars = useService(snackBarsProvider)
  useEffect(
    () =>
      reaction(
        () => (isFree && !medals.loading ? medals.pendingAnnouncements : []),
        (news) => {
          if (news.length === 0) return
          medals.markAnnounced(news)
          const category = newestNewMedalCategory(news)
          const owner = session.viewer?.id
          snackBars.show(
            (texts) => texts.labelXX(texts.newMedalsEarned, news.length),
            () => pages.push(category ? `/achievements?category=${category}` : '/achievements'),
            'viewMedals',
          )
          const told = snackBars.current
          when(
            () => pages.top.path !== '/home' || session.viewer?.id !== owner,
            () => snackBars.current === told && snackBars.dismiss(),
          )
        },
        { fireImmediately: true },
      ),
    [isFree, medals, snackBars, pages, session],
  )
}

interface TitleNewsProps {
  readonly isHome: boolean
  readonly isOpen: boolean | undefined
  readonly onOpenChange: (isOpen: boolean) => void
}

const TitleNews = observer(function TitleNews({ isHome, isOpen, onOpenChange }: TitleNewsProps) {
  const { pages } = useService(routerProvider)
  const lifecycle = useService(lifecycleProvider)
  const service = useService(titlesServiceProvider)
  const { data, state, refresh } = useAnswer(['titles'], () => service.mine())
  /** Shown since the app was started. */
  const offered = useRef(new Set<string>())
  const [items, setItems] = useState<readonly TitleItem[]>([])

  useEffect(() => lifecycle.listen((state) => state === 'resumed' && void refresh()), [lifecycle, refresh])
  useEffect(() => {
    if (!isHome || isOpen || state === 'loading') return
    const isNews = ({ awardId }: TitleItem) =>
      awardId !== undefined && data?.unseenAwardIds.includes(awardId) && !offered.current.has(awardId)
    const news = data?.items.filter(isNews) ?? []
    if (news.length === 0) return onOpenChange(false)
    for (const { awardId } of news) offered.current.add(awardId!)
    setItems(news)
    onOpenChange(true)
  }, [isHome, isOpen, data, state, onOpenChange])

  const close = (wear: boolean) => {
    onOpenChange(false)
    if (wear) pages.push('/titles')
    else void service.acknowledge(items.map(({ awardId }) => awardId!)).catch(() => {})
  }
  return items.length > 0 && <TitleAwardDialog open={isOpen === true && isHome} items={items} onClose={close} />
})
