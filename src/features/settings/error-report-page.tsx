import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Task } from '#core/task.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar, AppCard } from '#ui/kit/card.tsx'
import { TextArea } from '#ui/kit/fields/text-field.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { diagnosticsProvider } from './diagnostics.ts'
import { settingsTexts } from './texts.ts'

/** So much of a note reaches its readers. */
const longestNote = 500

/** What a player says when they ask about a report. */
export function reportReference(reportId: string): string {
  return (reportId.length > 13 ? reportId.slice(-6) : reportId).toUpperCase()
}

const ErrorReportPage = observer(function ErrorReportPage() {
  const texts = useTexts()
  const { xCharactersLeft } = useOwnTexts(settingsTexts)
  const diagnostics = useService(diagnosticsProvider)
  const snackBars = useService(snackBarsProvider)
  const sending = useController(() => new Task())
  const [note, setNote] = useState('')

  const send = async () => {
    blurField()
    let reference = ''
    const isDone = await sending.run(async () => {
      const reportId = await diagnostics.submitManualReport(note)
      reference = reportId ? reportReference(reportId) : ''
    })
    if (isDone && reference) {
      setNote('')
      snackBars.show((texts) => texts.submittedReferenceX(reference))
    } else if (isDone || sending.error !== undefined) snackBars.show(settingsTexts.reportNotSent)
  }
  return (
    <Page
      title={texts.reportAProblem}
      back="/more"
      data-key="settings.report_error"
      footer={
        <ActionBar docked>
          <Button
            wide
            className="mx-auto max-w-132"
            data-key="report_error.submit"
            busy={sending.isRunning}
            onClick={send}
          >
            {texts.submit}
          </Button>
        </ActionBar>
      }
    >
      <div className="flex-1" onTouchMove={blurField}>
        <AppCard className="rounded-lg p-4">
          <TextArea
            data-key="report_error.note"
            label={texts.brieflyDescribeWhatHappenedOptional}
            hint={xCharactersLeft.replace('{count}', `${longestNote - note.length}`)}
            value={note}
            onValueChange={setNote}
            maxLength={longestNote}
            disabled={sending.isRunning}
          />
        </AppCard>
      </div>
    </Page>
  )
})

/** Puts the keyboard away. */
function blurField() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

export default ErrorReportPage
