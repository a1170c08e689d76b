// Before the first paint: the colours that the app was left in, else those of the device.
let scheme
try {
  scheme = localStorage.getItem('look')
} catch {
  // The person has forbidden all storage.
}
document.documentElement.dataset.scheme =
  scheme ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'blue')

// On a first visit nothing is kept on the device yet: what comes next is asked for now, not once the app runs.
const { files } = document.currentScript.dataset
if (files && !isKnownDevice()) {
  document.documentElement.dataset.visit = 'first'
  const { scripts, styles, languages } = JSON.parse(files)
  for (const file of [...languages[firstLanguage()], ...scripts]) announce(file, { rel: 'modulepreload' })
  for (const file of styles) announce(file, { rel: 'preload', as: 'style' })
}

function announce(file, kind) {
  document.head.append(Object.assign(document.createElement('link'), { crossOrigin: '', href: `/${file}`, ...kind }))
}

function isKnownDevice() {
  try {
    return localStorage.length > 0
  } catch {
    return true
  }
}

function firstLanguage() {
  const spoken = navigator.languages.find((tag) => /^(zh|en|ja|ko)\b/i.test(tag)) ?? 'en'
  return /^zh-(hant|tw|hk|mo)/i.test(spoken) ? 'zhHant' : spoken.slice(0, 2).toLowerCase()
}
