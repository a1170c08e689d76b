/** The app's own icon, `size` pixels wide. */
export function AppIcon({ size }: { size: number }) {
  return (
    <img
      src={`${import.meta.env.BASE_URL}assets/icon/app_icon.png`}
      alt=""
      draggable={false}
      className="flex-none rounded-[22%] shadow-[0_2px_6px_var(--shadow-strong)]"
      style={{ width: size, height: size }}
    />
  )
}
