// Runs npm for the process that has forked this one, and ends it with that one, however that ends: an npm left alone
// would go on for seconds, and write where the next start clears away.
import { spawn } from 'node:child_process'

const npm = spawn('npm', process.argv.slice(2), { stdio: 'inherit', shell: process.platform === 'win32' })
process.on('disconnect', () => npm.kill('SIGKILL'))
// A terminal tells everybody of its Ctrl+C; the one who has asked for npm decides.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {})
npm.on('error', (error) => console.error(error.message))
npm.on('close', (code) => process.exit(code ?? 1))
