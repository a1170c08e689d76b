import { appLinkPaths } from '#core/net/web-origin.ts'
import type { Settings } from '../settings.ts'
import { sendJson } from './messages.ts'
import type { Page } from './server.ts'

const appId = 'net.kaloran.app'

/** Tells phones which apps may open links to this website. They ask when they install one. */
export function linkedApps({ androidCertificates, appleTeam }: Settings): Page {
  const android = [
    {
      relation: ['delegate_permission/common.handle_all_urls'],
      target: { namespace: 'android_app', package_name: appId, sha256_cert_fingerprints: androidCertificates },
    },
  ]
  const components = appLinkPaths.map((path) => ({ '/': `${path}*` }))
  const apple = { applinks: { details: [{ appIDs: [`${appleTeam}.${appId}`], components }] } }
  const files = new Map<string, object>()
  if (androidCertificates?.length) files.set('/.well-known/assetlinks.json', android)
  if (appleTeam) files.set('/.well-known/apple-app-site-association', apple)
  return (_, response, { pathname }) => {
    const file = files.get(pathname)
    if (file) sendJson(response, file)
    return file !== undefined
  }
}
