# A window is the user's, as one that xdg-open opens. Most options are for work without a window, which is part of the
# command.
program=${0##*/}
for argument in "$@"; do
  case $argument in
    -compose | --compose | -new-* | --new-* | --writer | --calc | --impress | --draw | --nologo | --norestore) ;;
    --show | --view | --incognito | --private-window | --kiosk | --app=*) ;;
    -*) exec "$(. "${0%/*/*}/as-the-user.sh" && command -v "$program")" "$@" ;;
  esac
done
. "${0%/*/*}/xdg-open/xdg-open"
