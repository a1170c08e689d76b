// The build leaves of these what somebody new sees first.
declare module '*/messages/zh.ts?first' {
  export { zh } from '#core/l10n/messages/zh.ts'
}
declare module '*/messages/zhHant.ts?first' {
  export { zhHant } from '#core/l10n/messages/zhHant.ts'
}
declare module '*/messages/en.ts?first' {
  export { en } from '#core/l10n/messages/en.ts'
}
declare module '*/messages/ja.ts?first' {
  export { ja } from '#core/l10n/messages/ja.ts'
}
declare module '*/messages/ko.ts?first' {
  export { ko } from '#core/l10n/messages/ko.ts'
}
