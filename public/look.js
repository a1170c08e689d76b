// Before the first paint: the colours that the app was left in, else those of the device.
let scheme
try {
  scheme = localStorage.getItem('look')
} catch {
  // The person has forbidden all storage.
}
document.documentElement.dataset.scheme =
  scheme ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'blue')
