import { Bell, Play, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ActionBar, AppCard } from '#ui/kit/card.tsx'
import { Page } from '#ui/kit/page.tsx'
import { TextField } from '#ui/kit/text-field.tsx'
import { useTexts } from '#ui/texts.ts'
import { Stage } from './stage.tsx'

export default function KitPage() {
  return (
    <Stage>
      <Pieces />
    </Stage>
  )
}

function Pieces() {
  const texts = useTexts()
  const [name, setName] = useState('')
  return (
    <Page
      title={texts.settings}
      actions={
        <IconButton label="Bell">
          <Bell />
        </IconButton>
      }
      footer={
        <ActionBar docked>
          <Button kind="secondary" className="flex-1">
            {texts.cancel}
          </Button>
          <Button className="flex-1">{texts.confirm}</Button>
        </ActionBar>
      }
    >
      <AppCard className="flex flex-col gap-3 p-4">
        <h2 className="font-display text-lg font-semibold">{texts.tryAgain}</h2>
        <p className="text-muted">{texts.couldntLoadTryAgain}</p>
        <div className="flex flex-wrap gap-3">
          <Button icon={<Play />}>{texts.confirm}</Button>
          <Button kind="secondary">{texts.cancel}</Button>
          <Button kind="soft">{texts.retry}</Button>
          <Button kind="quiet">{texts.more}</Button>
          <Button kind="danger" icon={<Trash2 />}>
            {texts.signOut}
          </Button>
          <Button busy>{texts.loading}</Button>
          <Button disabled>{texts.confirm}</Button>
        </div>
        <div className="flex flex-wrap gap-3">
          <Button size="small">{texts.confirm}</Button>
          <Button size="large" kind="soft">
            {texts.confirm}
          </Button>
          <IconButton kind="raised" label="Bell">
            <Bell />
          </IconButton>
        </div>
      </AppCard>
      <AppCard className="flex flex-col gap-4 p-4">
        <TextField label={texts.displayName} value={name} onValueChange={setName} hint="Hint" placeholder="Kaloran" />
        <TextField label={texts.password} type="password" value={name} onValueChange={setName} error="Wrong" />
      </AppCard>
      <ActionBar>
        <Button className="flex-1">{texts.confirm}</Button>
      </ActionBar>
    </Page>
  )
}
