import { Flag, Info } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { clipboardProvider } from '#core/platform/clipboard.ts'
import type { Problem } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ChoiceChips } from '#ui/kit/fields/choice.tsx'
import { TextArea } from '#ui/kit/fields/text-field.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { Dialog, Sheet } from '#ui/kit/overlay/dialog.tsx'
import { MenuButton } from '#ui/kit/overlay/menu.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { type ProblemReport, problemServiceProvider } from './service.ts'

type ReportType = ProblemReport['type']
export type ProblemReportSource = ProblemReport['source']

const reportTypes: Readonly<Record<ReportType, PlainTextId>> = {
  WRONG_ANSWER: 'wrongAnswer',
  MISSING_VARIATION: 'missingVariation',
  UNCLEAR: 'unclearProblem',
  OTHER: 'other',
}

const sources: Readonly<Record<ProblemReportSource, PlainTextId>> = {
  DAILY: 'dailyProblem',
  LADDER: 'ladder',
  PRACTICE: 'practice',
  REVIEW: 'mistakeReview',
}

interface Reported {
  readonly problem: Problem
  readonly source: ProblemReportSource
}

interface ProblemMenuProps extends Reported {
  /** What it has opened lies over the page, or no longer. */
  readonly onReport?: (isOpen: boolean) => void
}

/** What else one can do with a problem: see which one it is, and tell that something is wrong with it. */
export function ProblemMenu({ problem, source, onReport }: ProblemMenuProps) {
  const texts = useTexts()
  const [open, setOpen] = useState<'info' | 'report'>()
  // The next problem may come while the menu, or what it has opened, is still about this one.
  const [{ visit, ...about }, setAbout] = useState({ problem, source, visit: 0 })
  const show = (what: typeof open) => {
    setOpen(what)
    onReport?.(what !== undefined)
  }
  const close = () => show(undefined)
  return (
    <>
      <MenuButton
        label={texts.problemOptions}
        data-key="problem.actions"
        onOpen={() => setAbout({ problem, source, visit: visit + 1 })}
        items={[
          { label: texts.problemInfo, icon: <Info />, onSelect: () => show('info'), key: 'problem.info' },
          { label: texts.reportWrongProblem, icon: <Flag />, onSelect: () => show('report'), key: 'problem.report' },
        ]}
      />
      <ProblemInfo {...about} open={open === 'info'} onClose={close} />
      {/* Each report begins empty: what was written last may have been about another problem. */}
      <ReportSheet key={visit} {...about} open={open === 'report'} onClose={close} />
    </>
  )
}

interface Overlay extends Reported {
  readonly open: boolean
  readonly onClose: () => void
}

function ProblemInfo({ problem, source, open, onClose }: Overlay) {
  const texts = useTexts()
  const clipboard = useService(clipboardProvider)
  const snackBars = useService(snackBarsProvider)
  const copy = async () => {
    const isCopied = await clipboard.writeText(problem.id)
    if (isCopied) onClose()
    snackBars.show(isCopied ? 'problemIdCopied' : 'actionFailedTryAgain')
  }
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={texts.problemInfo}
      actions={<Button onClick={copy}>{texts.copyId}</Button>}
    >
      <ListGroup>
        <ListRow title={texts.problemId} value={problem.id} />
        {problem.revision && <ListRow title={texts.revision} value={problem.revision} />}
        <ListRow title={texts.source} value={texts[sources[source]]} />
      </ListGroup>
    </Dialog>
  )
}

const ReportSheet = observer(function ReportSheet({ problem, source, open, onClose }: Overlay) {
  const texts = useTexts()
  const problems = useService(problemServiceProvider)
  const snackBars = useService(snackBarsProvider)
  const sending = useController(() => new Task())
  const [type, setType] = useState<ReportType>('WRONG_ANSWER')
  const [note, setNote] = useState('')
  const send = async () => {
    const { id, revision } = problem
    const isSent = await sending.run(() =>
      problems.submitProblemQuestion({ problem: id, type, source, revision, note }),
    )
    if (!isSent) return
    onClose()
    snackBars.show('thanksWeGotIt')
  }
  return (
    <Sheet
      open={open}
      onClose={onClose}
      title={texts.reportWrongProblem}
      actions={
        <Button wide busy={sending.isRunning} data-key="problem.report.submit" onClick={send}>
          {texts.submit}
        </Button>
      }
    >
      <div className="flex flex-col gap-4 px-4">
        <ChoiceChips
          label={texts.problemIssue}
          value={type}
          onValueChange={setType}
          choices={Object.entries(reportTypes).map(([value, text]) => ({
            value: value as ReportType,
            label: <span data-key={`problem.report.type.${value}`}>{texts[text]}</span>,
            disabled: sending.isRunning,
          }))}
        />
        <TextArea
          label={texts.detailsOptional}
          rows={3}
          maxLength={1000}
          value={note}
          onValueChange={setNote}
          disabled={sending.isRunning}
          data-key="problem.report.note"
        />
        {sending.error !== undefined && <FormError>{texts.couldntSendTryAgainLater}</FormError>}
      </div>
    </Sheet>
  )
})
