import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button } from '#ui/kit/button.tsx'
import { ChoiceChips } from '#ui/kit/fields/choice.tsx'
import { TextArea } from '#ui/kit/fields/text-field.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import type { GroupClimb } from './group-climb.ts'
import { type TakeDown, takeDownReason } from './take-down.ts'

interface SheetProps {
  readonly climb: GroupClimb
  readonly takeDown: TakeDown
}

export const TakeDownSheet = observer(function TakeDownSheet({ climb, takeDown }: SheetProps) {
  const texts = useTexts()
  return (
    <Sheet open={takeDown.isOpen} onClose={takeDown.close} title={texts.problemIssue}>
      {takeDown.isOpen && <Form climb={climb} takeDown={takeDown} />}
    </Sheet>
  )
})

const issues: readonly PlainTextId[] = ['incorrectAnswer', 'incorrectBoard', 'duplicateOrInvalid', 'other']

const Form = observer(function Form({ climb, takeDown }: SheetProps) {
  const texts = useTexts()
  const [issue, setIssue] = useState<PlainTextId>()
  const [details, setDetails] = useState('')
  const { preview, previewing, isProgressPending } = takeDown
  const reason = takeDownReason(issue && texts[issue], details)
  const hint = isProgressPending
    ? texts.waitForThisProblemsProgressTo
    : reason
      ? undefined
      : texts.selectAnIssueTypeOrEnter
  return (
    <div className="flex flex-col gap-4 px-5 pb-5">
      <div>
        <p>{texts.groupXProblemX(climb.groupNo, climb.index + 1)}</p>
        {preview?.title && <p className="font-semibold">{preview.title}</p>}
        <p data-key="ladder.problem.offline.id" className="text-sm text-muted select-text">
          {texts.problemIdX(preview?.problemId ?? climb.slot?.problem.id ?? '')}
        </p>
      </div>
      {previewing.error !== undefined ? (
        <ErrorState
          text={texts.couldNotLoadTheImpactTry}
          retryKey="ladder.problem.offline.retry"
          onRetry={takeDown.loadPreview}
        />
      ) : !preview ? (
        <LoadingState />
      ) : (
        <>
          <ChoiceChips
            label={texts.issueType}
            value={issue}
            onValueChange={setIssue}
            onKeep={() => setIssue(undefined)}
            choices={issues.map((value, index) => ({
              value,
              label: texts[value],
              key: `ladder.problem.offline.reason.${index}`,
            }))}
          />
          <TextArea
            label={texts.additionalDetailsOptional}
            rows={4}
            maxLength={400}
            value={details}
            onValueChange={setDetails}
            data-key="ladder.problem.offline.details"
          />
          <p className="text-sm">
            {texts.impactXActiveReleaseSAbout(preview.activeReleaseCount, preview.affectedUserCount)}
          </p>
          <p className="rounded-md bg-red-soft p-3 text-sm text-on-red-soft">
            {preview.wouldEmptyServingGroup ? texts.thisIsTheLastOnlineProblem : texts.thisProblemWillBeRemovedFrom}
          </p>
          {hint && <p className="text-sm font-semibold text-red">{hint}</p>}
        </>
      )}
      <div className="grid grid-cols-2 gap-3">
        <Button kind="secondary" onClick={takeDown.close}>
          {texts.cancel}
        </Button>
        <Button
          kind="danger"
          disabled={!preview?.canOffline || isProgressPending || !reason}
          data-key="ladder.problem.offline.confirm"
          onClick={() => void takeDown.confirm(reason)}
        >
          {texts.takeOfflineNow}
        </Button>
      </div>
    </div>
  )
})
