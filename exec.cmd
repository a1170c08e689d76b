@rem Windows has no exec of its own: "npm start" finds this one.
@%*
