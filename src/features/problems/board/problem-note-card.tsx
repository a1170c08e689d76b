import { NotebookPen } from 'lucide-react'
import { AppCard } from '#ui/kit/card.tsx'
import { useTexts } from '#ui/texts.ts'

/** What its makers tell about a problem. */
export function ProblemNoteCard({ note }: { note: string }) {
  const texts = useTexts()
  if (!note.trim()) return null
  return (
    <AppCard className="flex gap-3 p-4">
      <NotebookPen aria-hidden className="size-5 flex-none text-primary" />
      <div className="min-w-0">
        <h3 className="font-semibold">{texts.problemNotes}</h3>
        <p className="text-sm whitespace-pre-line">{note}</p>
      </div>
    </AppCard>
  )
}
