function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** Opens a database of the browser, whose stores are asked for one thing at a time. */
export async function openDatabase<Name extends string>(database: string, names: readonly Name[]) {
  const opening = indexedDB.open(database, 1)
  opening.onupgradeneeded = () => {
    for (const name of names) opening.result.createObjectStore(name)
  }
  const opened = await answer(opening)
  /** Ends the transaction with its one request: WebKit keeps a page that was left, and what it had open stops the next. */
  return <T>(name: Name, mode: IDBTransactionMode, request: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> => {
    const transaction = opened.transaction(name, mode)
    const answered = answer(request(transaction.objectStore(name)))
    transaction.commit()
    return answered
  }
}
