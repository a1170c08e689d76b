import { useState } from 'react'
import { appUiLocales } from '#core/l10n/locale.ts'
import { useAnswer } from '#ui/answer.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Tabs } from '#ui/kit/tabs.tsx'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import type { LegalDocument, LegalDocumentsState } from './legal-documents.ts'
import { legalRepositoryProvider } from './legal-repository.ts'

export default function LegalPage() {
  const texts = useTexts()
  const legal = useService(legalRepositoryProvider)
  const locale = appUiLocales[useAppLocale()].tag
  const answer = useAnswer(['legal', legal.legalCacheKey(locale)], async () => {
    const state = await legal.legalDocuments(locale, true)
    if (!state.ready) throw new Error('The documents are not ready')
    return state
  })
  return (
    <Page title={<Title text={texts.termsOfServicePrivacyPolicy} />} data-key="legal.page">
      <Answered answer={answer} failure={texts.couldntLoadThisPageTryAgain}>
        {(state) => <Documents key={state.documents.map(({ id }) => id).join(':')} state={state} />}
      </Answered>
    </Page>
  )
}

/** The word between the two names steps back. */
function Title({ text }: { text: string }) {
  const [, first, conjunction, second] = /^(.+?)(與|与|と| 및 | & )(.+)$/.exec(text) ?? []
  if (!conjunction) return text
  return (
    <span className="text-[min(1.25rem,4.2vw)]">
      {first} <span className="font-normal text-muted">{conjunction.trim()}</span> {second}
    </span>
  )
}

function Documents({ state: { documents, fromCache } }: { state: LegalDocumentsState }) {
  const texts = useTexts()
  const [shown, setShown] = useState(documents[0]?.id ?? '')
  return (
    <>
      {fromCache && (
        <p role="status" className="rounded-lg bg-primary-soft p-3 text-sm text-on-primary-soft">
          {texts.showingACachedVersionConnectTo}
        </p>
      )}
      <Tabs
        value={shown}
        onValueChange={setShown}
        tabs={documents.map((document) => ({
          value: document.id,
          label: document.title,
          view: <DocumentText document={document} />,
        }))}
      />
    </>
  )
}

const numberedHeading = /^(\d+\. .+)$/m

function DocumentText({ document: { title, version, effectiveAt, summary, body } }: { document: LegalDocument }) {
  const { tag } = appUiLocales[useAppLocale()]
  // The same day for everybody: in America it is still the one before.
  const date = effectiveAt?.toLocaleDateString(tag, { dateStyle: 'medium', timeZone: 'UTC' })
  return (
    <article className="flex flex-col gap-3 select-text">
      <h2 className="font-display text-2xl font-semibold">{title}</h2>
      <p className="text-sm text-muted">{date ? `${version} · ${date}` : version}</p>
      <p className="text-muted">{summary}</p>
      {body.split(numberedHeading).map((text, index) =>
        index % 2 ? (
          <h3 key={text} className="mt-2 font-semibold">
            {text}
          </h3>
        ) : (
          text.trim() && (
            <p key={text} className="whitespace-pre-line">
              {text.trim()}
            </p>
          )
        ),
      )}
    </article>
  )
}
