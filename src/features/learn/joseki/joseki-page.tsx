import { observer } from 'mobx-react-lite'
import { formatPointLabel } from '#core/go/notation.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useController } from '#ui/controller.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useAppLocale } from '#ui/texts.ts'
import { JosekiExplorer } from './joseki-explorer.ts'
import { JosekiExplorerView } from './joseki-explorer-view.tsx'
import { josekiServiceProvider } from './joseki-service.ts'

export default observer(function JosekiPage() {
  const navigation = useNavigation()
  const explorer = useController(
    (get) => new JosekiExplorer(get(josekiServiceProvider), get(sessionControllerProvider)),
    // The names come from the backend, in one language.
    useAppLocale(),
  )
  const { boardSize, roots, selectedRoot, path, node } = explorer
  const isMoved = path.length > 1
  return (
    <JosekiExplorerView
      boardSize={boardSize}
      onBoardSize={explorer.chooseSize}
      roots={roots.map(({ id, comment, category }) => ({ id, label: comment || category }))}
      selectedRoot={selectedRoot?.id}
      onRoot={(id) => void explorer.open(roots.find((root) => root.id === id)!)}
      loading={explorer.loading}
      failure={explorer.failure}
      onRetry={explorer.load}
      onSignIn={() => navigation.push('/login')}
      stones={explorer.stones}
      onBoardTap={explorer.playAt}
      onBack={isMoved ? explorer.back : undefined}
      onStart={isMoved ? explorer.toStart : undefined}
      continuations={(node?.children ?? []).map(({ id, moveColor, moveCol, moveRow, comment }) => ({
        id,
        moveColor,
        label: comment || formatPointLabel(boardSize, moveCol, moveRow),
      }))}
      onContinue={(id) => explorer.goOn(node!.children.find((child) => child.id === id)!)}
      comment={node?.comment ?? ''}
    />
  )
})
