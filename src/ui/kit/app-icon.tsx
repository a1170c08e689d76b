import { classNames } from './class-names.ts'

/** The app's own icon, `size` pixels wide. */
export function AppIcon({ size, className }: { size: number; className?: string }) {
  return (
    <img
      src="/assets/icon/app_icon.svg"
      alt=""
      width={size}
      height={size}
      draggable={false}
      className={classNames('flex-none rounded-[25%] shadow-[0_2px_6px_var(--shadow-strong)]', className)}
    />
  )
}
