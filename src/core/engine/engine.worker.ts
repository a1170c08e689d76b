import * as engine from '#engine/index.ts'
import { serveEngine } from './serve-engine.ts'

serveEngine(self, engine)
